global type brush from nonvisualobject
    color paint = color.green
end type

public function color dip (color other)
    color former = paint
    paint = other
    return former
end function
