// The test knows the numbers of these lines.
global type debugged from nonvisualobject
    long calls
    debugged other
end type

public function long sum ()
    long i, total, zero
    for i = 1 to 4
        total = total + twice(i)
    end for
    return total
end function

public function long twice (long n)
    calls++
    return n + n
end function

public function long change_other ()
    other = create debugged
    other.calls = 1
    other.calls = 2
    destroy other
    return 1
end function

public function long outer ()
    long a = 2, b[] = {1, 2, 3}
    return a + UpperBound(b) + middle(a + 1)
end function

private function long middle (long c)
    return c + inner(c * 2)
end function

public function long inner (long d)
    return d + 1
end function
