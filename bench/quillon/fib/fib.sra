global type fib from application
end type

public function long number (long n)
    if n < 2 then return n
    return number(n - 1) + number(n - 2)
end function

event open
    MessageBox("", number(35))
end event
