global type payroll from application
end type

event open
    employee staff[]
    long i, month
    double total = 0
    for i = 1 to 300
        if Mod(i, 3) = 0 then
            staff[i] = create manager
        else
            staff[i] = create employee
        end if
        staff[i].salary = 2000 + i
        staff[i].hours = 140 + Mod(i, 40)
    end for
    for month = 1 to 3000
        for i = 1 to 300
            total += staff[i].pay(Mod(month, 12) + 1)
        end for
    end for
    MessageBox("", String(LongLong(total)))
end event
