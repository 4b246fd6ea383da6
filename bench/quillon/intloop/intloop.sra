global type intloop from application
end type

public function long run (long n)
    long x = 1, s = 0, i
    for i = 1 to n
        x = Mod(x * 1103 + 12345, 65536)
        if x < 64000 then
            s += 1
        else
            s += 2
        end if
    end for
    return s * 10 + Mod(x, 10)
end function

event open
    MessageBox("", run(30000000))
end event
