// Dates that are moved, asked and handed on in loops.
global type dates from nonvisualobject
    date kept
    price prices[]
end type

type price from structure
    string article
    date first, last
end type

// Within months and beyond, before 1900 and far behind, where machine code leaves the work to others.
public subroutine test_days ()
    date sunday = Date(1899, 12, 31)
    long steps[] = {1, 27, -5, 40}, i, k, wrong
    date day, former
    for k = 1 to 4
        day = Date(1895, 1, 1)
        for i = 1 to 6000
            former = day
            day = RelativeDate(day, steps[k])
            if DaysAfter(former, day) <> steps[k] or (day > former) <> (steps[k] > 0) then wrong++
            if DayNumber(day) <> Mod(Mod(DaysAfter(sunday, day), 7) + 7, 7) + 1 then wrong++
            if Date(Year(day), Month(day), Day(day)) <> day then wrong++
        end for
    end for
    wrong                                       // => 0
    day                                         // => 2552-02-06
end subroutine

// Dates and times are made, taken apart and joined; some don't exist.
public subroutine test_parts ()
    datetime moment = DateTime(Date(2024, 2, 28), Time(0, 0, 0, 999999)), joined
    long i, wrong, missing, seconds
    for i = 1 to 3000
        time at = RelativeTime(Time(moment), i * 31)
        seconds = SecondsAfter(Time(moment), at)
        if seconds <> Min(i * 31, 86399) then wrong++
        if Hour(at) * 3600 + Minute(at) * 60 + Second(at) <> seconds then wrong++
        joined = DateTime(Date(moment), at)
        if Date(joined) <> Date(2024, 2, 28) or Time(joined) <> at or joined < moment then wrong++
        if Date(2020 + Mod(i, 9), Mod(i, 14), 29 + Mod(i, 4)) = Date(1900, 1, 1) then missing++
    end for
    wrong                                       // => 0
    missing                                     // => 1464
    joined                                      // => 2024-02-28 23:59:59
end subroutine

private function long weeks_until (date day, date wanted)
    long weeks
    while day < wanted
        day = RelativeDate(day, 7)
        weeks++
    end while
    return weeks
end function
private function date same (date day)
    return day
end function
private function boolean changes_kept (date day)
    kept = RelativeDate(kept, 1)
    return day = kept
end function

// A routine that only looks at a date may have its caller's.
public subroutine test_arguments ()
    date first = Date(2026, 1, 1), other
    long i, weeks, changed
    for i = 1 to 50
        kept = first
        weeks += weeks_until(first, Date(2026, 3, 1))
        other = same(first)
        other = RelativeDate(other, 1)
        if changes_kept(kept) then changed++
    end for
    weeks                                       // => 450
    first                                       // => 2026-01-01
    changed                                     // => 0
end subroutine

private function long find_price (string article, date day)
    long i
    for i = 1 to UpperBound(prices)
        if prices[i].article = article and day >= prices[i].first and day <= prices[i].last then return i
    end for
    return 0
end function

// One of the prices has no last day, and is never found.
public subroutine test_validity ()
    long i, sum
    for i = 1 to 20
        prices[i].article = "article " + String(Mod(i, 5))
        prices[i].first = RelativeDate(Date(2026, 1, 1), i * 10)
        prices[i].last = RelativeDate(prices[i].first, 49)
    end for
    prices[8].last = null
    for i = 1 to 300
        sum += find_price("article " + String(Mod(i, 5)), RelativeDate(Date(2026, 1, 1), i))
    end for
    find_price("article 3", Date(2026, 3, 25))  // => 0
    find_price("article 4", Date(2026, 3, 25))  // => 4
    sum                                         // => 2020
end subroutine
