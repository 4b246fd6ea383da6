global type dates from application
end type

event open
    date first, due
    long i, total = 0, late = 0
    first = Date("2020-01-01")
    for i = 1 to 300000
        due = RelativeDate(first, Mod(i, 3000))
        total += Day(due) + Month(due) * 31
        if DayNumber(due) = 1 then due = RelativeDate(due, 1)
        late += DaysAfter(first, due)
        if Year(due) = 2024 then total++
    end for
    MessageBox("", String(total) + " " + String(late))
end event
