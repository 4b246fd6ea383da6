shared nonvisualobject shared_by_all

global type extra from nonvisualobject
end type

public subroutine share (nonvisualobject given)
    shared_by_all = given
end subroutine

public function string name ()
    return "extra"
end function

public function int leave ()
    destroy this
    int result = SetLibraryList("")
    return result
end function
