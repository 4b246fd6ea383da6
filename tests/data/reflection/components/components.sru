global type components from nonvisualobject
    long count = 3
end type

public subroutine double_it (ref long number)
    number = 2 * number
end subroutine

public function long divide (long number)
    long zero = 0
    return number / zero
end function
