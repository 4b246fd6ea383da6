global type mixed from application
end type

public function longlong steps (longlong n)
    longlong made = 0
    while n <> 1
        if Mod(n, 2) = 0 then
            n = n / 2
        else
            n = 3 * n + 1
        end if
        made++
    end while
    return made
end function

event open
    int i, j, table[100, 100]
    longlong total = 0
    double length = 0
    long r
    for r = 1 to 200
        for i = 1 to 100
            for j = 1 to 100
                table[i, j] = Max(Abs(i - j), Mod(r, 7))
                if not (table[i, j] > 50 or i = j) then length += Sqrt(table[i, j])
            end for
        end for
    end for
    for r = 1 to 50000
        total += steps(r)
    end for
    total += length
    MessageBox("", total)
end event
