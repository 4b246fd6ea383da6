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

public function long steps ()
    long i, n, kept[] = {1, 2, 3}
    for i = 2 to UpperBound(kept)
        kept[i - 1] = kept[i]
    end for
    while n < 2
        n++
        if n = 9 then
            n = 0
        end if
    end while
    try
        n = kept[n] / n
    catch (runtimeerror e)
        n = 0
    finally
        n++
    end try
    return n
end function

public function long blocks ()
    long i
    for i = 1 to 2
        long n = i
        n++
    end for
    if i = 3 then
        string n[] = {"a"}
        n[2] = "b"
        return UpperBound(n)
    end if
    return 0
end function
