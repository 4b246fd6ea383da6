global type order from nonvisualobject
    row lines[], first
    part parts[]
    nonvisualobject things[]
end type

public function boolean is_blue (color it)
    return it = color.blue
end function

public function boolean hands_on (color it)
    return this.dynamic is_blue(it)
end function

public subroutine renew (ref part it)
    it = create part
end subroutine

public function long complete (part given[], nonvisualobject one)
    given[2] = one
    renew(given[3])
    return UpperBound(given)
end function

public function long reset ()
    row empty
    first = empty
    return 0
end function

public function string echo (string text, long ignored)
    return Upper("x") + text
end function
