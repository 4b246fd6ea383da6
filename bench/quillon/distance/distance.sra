global type distance from application
end type

public function long distance (string a, string b)
    long table[0 to 20, 0 to 20], i, j, cost
    for i = 0 to Len(a)
        table[i, 0] = i
    end for
    for j = 0 to Len(b)
        table[0, j] = j
    end for
    for i = 1 to Len(a)
        for j = 1 to Len(b)
            if Mid(a, i, 1) = Mid(b, j, 1) then cost = 0 else cost = 1
            table[i, j] = Min(Min(table[i - 1, j] + 1, table[i, j - 1] + 1), table[i - 1, j - 1] + cost)
        end for
    end for
    return table[Len(a), Len(b)]
end function

event open
    string names[] = {"meier", "mayer", "maier", "schmidt", "schmitt", "fischer", "fisher", "weber"}
    long i, j, r, total = 0
    for r = 1 to 300
        for i = 1 to 8
            for j = 1 to 8
                total += distance(names[i], names[j])
            end for
        end for
    end for
    MessageBox("", String(total))
end event
