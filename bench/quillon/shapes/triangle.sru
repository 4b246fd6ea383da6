global type triangle from nonvisualobject
    double a, b, c
end type

public function double area ()
    double half
    half = (a + b + c) / 2
    return Sqrt(half * (half - a) * (half - b) * (half - c))
end function
