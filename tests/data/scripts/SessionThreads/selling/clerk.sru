global type clerk from nonvisualobject
    shop store
    long count
end type

// Nobody catches its errors.
public subroutine sell (long order, boolean fails)
    count++
    store.sell(order, fails)
end subroutine

// Fails behind a call that was called back, while another event sold something.
public subroutine sell_in_between ()
    int zero
    store.ask(this)
    zero = 1 / zero
end subroutine

public subroutine answer ()
    this.post order_part()
    Yield()
end subroutine

public subroutine order_part ()
    store.add(7)
end subroutine

public function long orders ()
    return count
end function
