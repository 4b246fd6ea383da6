global type shape from nonvisualobject
    string title = "a shape"
    private long secret = 7
    privatewrite decimal{2} size
    constant long most = 12
    long table[0 to 9, 3], list[]
    color paint = color.blue
    event changed (long how)
end type

shared long made = 5

public function double area (double scale, ref string unit)
    return 0
end function

public function double area (readonly long scales[])
    return 0
end function

protected subroutine note (string text) throws mistake
    long first, second
    string other[]
    first = 1
end subroutine

event changed
    size = how
end event

type part from nonvisualobject within shape
    long number
end type
