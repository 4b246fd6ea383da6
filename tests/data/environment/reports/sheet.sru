global type sheet from nonvisualobject
    long rows
end type

public function string erase ()
    return "erased"
end function

public function string preview ()
    return "seen"
end function
