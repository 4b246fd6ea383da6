global type passing from nonvisualobject
end type

public function long five ()
    return 5
end function
