global type scribe from nonvisualobject native "narrowtest.dll"
end type

forward prototypes
public function long code (string text)
public function string back (long code)
public function string ask (string question)
end prototypes
