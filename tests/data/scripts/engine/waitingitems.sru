// An item that waits as an argument keeps its memory when a further argument replaces its array.
global type waitingitems from nonvisualobject
    private double amounts[]
end type

private function double renew (double amount)
    double others[]
    others[1] = amount
    amounts = others
    return amount
end function

private function double kept (ref double item, double amount)
    double others[]
    long i
    item = amount
    for i = 1 to 8
        others[i] = i
    end for
    return item
end function

private function double failed (ref double item, double amount, long divisor)
    return item
end function

public subroutine test_replaced_arrays ()
    long i, none
    for i = 1 to 50
        kept(amounts[2], renew(i)) = i          // => boolean true
        amounts[1] = i                          // => boolean true
        failed(amounts[3], renew(i), 1 / none)  // fails 1
    end for
end subroutine
