global type orders from application
end type

event open
    order_line lines[]
    long i, r, open_lines = 0
    double weight = 0
    for i = 1 to 1000
        lines[i].ordered = Mod(i * 7, 50) + 1
        lines[i].weight = i / 8.0
    end for
    for r = 1 to 5000
        for i = 1 to 1000
            if lines[i].delivered < lines[i].ordered then
                lines[i].delivered += Mod(r, 3)
                weight += lines[i].weight * Mod(r, 3)
            else
                open_lines++
                lines[i].delivered = 0
            end if
        end for
    end for
    MessageBox("", String(open_lines) + " " + String(Long(weight)))
end event
