global type senior from scribe native "narrowtest.dll"
end type

forward prototypes
public function long first ()
public function long second ()
end prototypes
