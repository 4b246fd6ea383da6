// When things are due if nobody works on weekends and holidays.
global type workdays from application
end type

event open
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    holiday_calendar calendar = create holiday_calendar
    int y
    for y = 2020 to 2035
        calendar.add_year(y)
    end for
    date start = Date(2020, 1, 1)
    long i, total = 0
    for i = 0 to 200000
        date ordered = RelativeDate(start, Mod(i * 7, 5000))
        date due = calendar.add_workdays(ordered, 5 + Mod(i, 20))
        total += DaysAfter(ordered, due)
        if Mod(i, 40000) = 0 then FileWriteEx(out, Blob(String(ordered, "yyyy-mm-dd") + " -> " + String(due, "ddd dd.mm.yyyy") + "~n", encodingutf8))
    end for
    FileWriteEx(out, Blob("days " + String(total) + "~n", encodingutf8))
    for y = 2024 to 2028
        FileWriteEx(out, Blob(String(y) + ": " + String(calendar.workdays_between(Date(y, 1, 1), Date(y, 12, 31))) + " workdays, easter " + String(calendar.easter(y), "d mmmm") + "~n", encodingutf8))
    end for
end event
