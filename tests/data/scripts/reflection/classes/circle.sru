// Comment of the entry
global type circle from shape
    title = "a circle"
    double radius = 1.5
end type

public function double area (double scale, ref string unit)
    return radius * scale
end function

event constructor
    radius = 2
end event
