global type primes from application
end type

public function boolean is_prime (long n)
    long d = 3
    if Mod(n, 2) = 0 then return n = 2
    while d * d <= n
        if Mod(n, d) = 0 then return false
        d += 2
    end while
    return n > 1
end function

public function long common (long a, long b)
    long rest
    while b <> 0
        rest = Mod(a, b)
        a = b
        b = rest
    end while
    return a
end function

event open
    long i, total = 0
    for i = 1 to 300000
        if is_prime(i) then total++
        total += common(i, 360360)
    end for
    MessageBox("", String(total))
end event
