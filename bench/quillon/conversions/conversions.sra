global type conversions from application
end type

public function long run (long rounds)
    long total = 0, i
    for i = 1 to rounds
        string whole = String(i), fraction = String(i / 4, "0.00")
        total += Mod(Long(whole), 10) + Len(fraction)
        if Double(fraction) > 1000 then total++
        if Match(fraction, "^[0-9]+\.[27]5$") then total++
    end for
    return total
end function

event open
    MessageBox("", run(1000000))
end event
