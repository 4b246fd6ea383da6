// Comment of the entry
global type circle from shape
    title = "a circle"
    double radius = 1.5
    color mark
    transaction held
    declare all cursor for select a from t using held;
end type

// Another one than the program's.
type color from enumeration
    dark
end type

public function double area (double scale, ref string unit)
    return radius * scale
end function

event constructor
    radius = 2
end event
