global type disc from nonvisualobject
    double radius
end type

public function double area ()
    return Pi(radius * radius)
end function
