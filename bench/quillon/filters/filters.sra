global type filters from application
end type

public function long[] multiples (readonly long items[], long factor)
    long found[], i, count = 0
    for i = 1 to UpperBound(items)
        if Mod(items[i], factor) = 0 then
            count++
            found[count] = items[i]
        end if
    end for
    return found
end function

public function long[] range (long last)
    long made[], i
    for i = 1 to last
        made[i] = i
    end for
    return made
end function

event open
    long r, total = 0, all[], some[]
    for r = 1 to 80000
        all = range(100)
        some = multiples(all, Mod(r, 5) + 1)
        total += UpperBound(some)
    end for
    MessageBox("", String(total))
end event
