// What other programs call.
global type echo from nonvisualobject
end type

public function string say (string text)
    return text
end function
