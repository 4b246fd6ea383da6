global type holiday_calendar from nonvisualobject
    private date holidays[]
end type

public subroutine add_year (int y)
    add(Date(y, 1, 1))
    add(RelativeDate(easter(y), -2))
    add(RelativeDate(easter(y), 1))
    add(Date(y, 5, 1))
    add(RelativeDate(easter(y), 39))
    add(Date(y, 12, 25))
    add(Date(y, 12, 26))
end subroutine

private subroutine add (date day)
    holidays[UpperBound(holidays) + 1] = day
end subroutine

public function date easter (int y)
    int a = Mod(y, 19), b = Int(y / 100), c = Mod(y, 100), d = Int(b / 4), e = Mod(b, 4)
    int g = Int((8 * b + 13) / 25)
    int h = Mod(19 * a + b - d - g + 15, 30)
    int i = Int(c / 4), k = Mod(c, 4)
    int l = Mod(32 + 2 * e + 2 * i - h - k, 7)
    int m = Int((a + 11 * h + 19 * l) / 433)
    int n = Int((h + l - 7 * m + 90) / 25)
    return Date(y, n, Mod(h + l - 7 * m + 33 * n + 19, 32))
end function

// The days are in order, so that half of them fall away with each look.
public function boolean is_holiday (date day)
    long low = 1, high = UpperBound(holidays)
    while low <= high
        long middle = Int((low + high) / 2)
        if holidays[middle] = day then return true
        if holidays[middle] < day then
            low = middle + 1
        else
            high = middle - 1
        end if
    end while
    return false
end function

public function boolean is_workday (date day)
    int number = DayNumber(day)
    if number = 1 or number = 7 then return false
    return not is_holiday(day)
end function

public function date add_workdays (date day, int count)
    while count > 0
        day = RelativeDate(day, 1)
        if is_workday(day) then count --
    end while
    return day
end function

public function long workdays_between (date first, date last)
    long count = 0
    while first <= last
        if is_workday(first) then count++
        first = RelativeDate(first, 1)
    end while
    return count
end function
