global type plate from nonvisualobject
    double width, height
    int holes
end type

public function double area ()
    return width * height - holes * 0.5
end function
