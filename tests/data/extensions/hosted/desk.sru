// Its calls go to an extension.
global type desk from nonvisualobject
end type

public function string ask (string text)
    return "nobody asks the script"
end function
