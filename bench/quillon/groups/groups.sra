global type groups from application
end type

event open
    string names[], key
    double sums[]
    long i, j, found, count = 0
    for i = 1 to 500000
        key = "region " + String(Mod(i * 7, 13))
        found = 0
        for j = 1 to count
            if names[j] = key then
                found = j
                exit
            end if
        end for
        if found = 0 then
            count++
            names[count] = key
            sums[count] = 0
            found = count
        end if
        sums[found] += Mod(i, 100) / 4.0
    end for
    double total = 0
    for j = 1 to count
        total += sums[j] * j
    end for
    MessageBox("", String(count) + " " + String(Long(total)))
end event
