global type extra from nonvisualobject
end type

public function string name ()
    return "extra"
end function

public function int leave ()
    destroy this
    int result = SetLibraryList("")
    return result
end function
