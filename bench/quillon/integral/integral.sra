global type integral from application
end type

public function double f (double x, double a)
    return x * x * a + 2 * x - 1 / (x + 1)
end function

public function double simpson (double low, double high, long steps, double a)
    double h = (high - low) / steps, total = f(low, a) + f(high, a)
    long i
    for i = 1 to steps - 1
        if Mod(i, 2) = 0 then
            total += 2 * f(low + i * h, a)
        else
            total += 4 * f(low + i * h, a)
        end if
    end for
    return total * h / 3
end function

event open
    double total = 0
    long i
    for i = 1 to 6000
        total += simpson(0, 10, 1000, i / 100.0)
    end for
    MessageBox("", String(Long(total)))
end event
