global type clerk from nonvisualobject
    shop store
    long count
end type

// Nobody catches its errors.
public subroutine sell (long order, boolean fails)
    count++
    store.sell(order, fails)
end subroutine

public function long orders ()
    return count
end function
