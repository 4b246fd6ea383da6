// Pension points of insured people over working lives, with structures handed to functions and back.
global type pension from application
end type

event open
    career c
    long i, year_number
    decimal{4} points_sum
    decimal{2} pensions, last_pension
    int out
    for i = 1 to 40000
        c = start_career(i)
        for year_number = 1980 to 2024
            c = add_year(c, year_number, wage(i, year_number))
        end for
        last_pension = pension_of(c)
        pensions += last_pension
        points_sum += c.points
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("pensions " + String(pensions, "0.00") + " last " + String(last_pension, "0.00") + " points " + String(points_sum, "0.0000") + "~n", encodingutf8))
end event

private function career start_career (long i)
    career c
    c.name = "Person " + String(i)
    c.birth_year = 1950 + Mod(i, 25)
    return c
end function

private function decimal{2} wage (long i, long year_number)
    if Mod(i + year_number, 11) = 0 then return 0
    return 18000 + Mod(i * 37, 30000) + (year_number - 1980) * 420
end function

private function career add_year (career c, long year_number, decimal{2} earned)
    decimal{2} average
    if year_number - c.birth_year < 18 or year_number - c.birth_year > 65 then return c
    if earned = 0 then
        c.gaps++
        return c
    end if
    average = 15000 + (year_number - 1980) * 650
    c.points += Min(earned / average, 2)
    c.years++
    return c
end function

private function decimal{2} pension_of (career c)
    decimal{2} result
    result = c.points * 37.6
    if c.years < 5 then return 0
    if c.gaps > 3 then result = result * 0.97
    return result
end function
