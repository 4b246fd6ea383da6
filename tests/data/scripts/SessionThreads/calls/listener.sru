global type listener from nonvisualobject
    string heard
    long numbers[]
    worker partner
    listener spare
    long number
end type

public subroutine hear (string text)
    heard += text
end subroutine

// The two sessions call each other down to 0.
public function long countdown (long n)
    if n = 0 then return 0
    return 1 + partner.countdown(this, n - 1)
end function

public subroutine fail ()
    long zero = 0
    zero = 1 / zero
end subroutine
