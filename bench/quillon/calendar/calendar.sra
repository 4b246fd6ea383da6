global type calendar from application
end type

public function boolean is_leap (long year)
    return (Mod(year, 4) = 0 and Mod(year, 100) <> 0) or Mod(year, 400) = 0
end function

public function long days_in (long month, long year)
    case month
        when 2
            if is_leap(year) then return 29
            return 28
        when 4, 6, 9, 11
            return 30
    end case
    return 31
end function

event open
    long r, year, month, day, weekday, fridays = 0
    for r = 1 to 200
        weekday = 1
        for year = 1900 to 2100
            for month = 1 to 12
                for day = 1 to days_in(month, year)
                    if weekday = 5 and day = 13 then fridays++
                    weekday = Mod(weekday, 7) + 1
                end for
            end for
        end for
    end for
    MessageBox("", String(fridays))
end event
