// Variables that get numbers of null texts, dates and numbers.
global type nulltexts from nonvisualobject
end type

public subroutine test_texts ()
    string text
    decimal m = 5
    decimal{2} p = 5
    double d = 5
    longlong g = 5
    long l = 5, length = 5, place = 5, last = 5, code = 5
    int i = 5
    boolean matches = true, is_number = true, is_date = true, is_less = true
    SetNull(text)
    m = Dec(text)
    p = Dec(text)
    d = Double(text)
    g = Longlong(text)
    l = Long(text)
    i = Integer(text)
    length = Len(text)
    place = Pos(text, "a")
    last = LastPos(text, "a")
    code = Asc(text)
    matches = Match(text, "^a")
    is_less = text < "a"
    IsNull(m) and IsNull(p) and IsNull(d)                   // => boolean true
    IsNull(g) and IsNull(l) and IsNull(i)                   // => boolean true
    IsNull(length) and IsNull(place) and IsNull(last)       // => boolean true
    IsNull(code)                                            // => boolean true
    IsNull(matches)                                         // => boolean true
    IsNull(is_less)                                         // => boolean true
end subroutine

public subroutine test_moments ()
    date day
    time hour
    datetime both
    long days = 5, seconds = 5, of_month = 5, of_week = 5, y = 5, h = 5
    SetNull(day)
    SetNull(hour)
    days = DaysAfter(day, Date(2026, 1, 1))
    seconds = SecondsAfter(hour, Time(8, 0, 0))
    of_month = Day(day)
    of_week = DayNumber(day)
    y = Year(day)
    h = Hour(hour)
    IsNull(days) and IsNull(seconds) and IsNull(of_month)   // => boolean true
    IsNull(of_week) and IsNull(y) and IsNull(h)             // => boolean true
end subroutine

public subroutine test_numbers ()
    long none, a = 5, b = 5
    int s = 5
    double d = 5
    decimal{2} p = 5
    SetNull(none)
    a = Abs(none)
    b = Mod(none, 3)
    s = Sign(none)
    d = Sqrt(none)
    p = Round(none, 1)
    IsNull(a) and IsNull(b) and IsNull(s)                   // => boolean true
    IsNull(d) and IsNull(p) and IsNull(Max(none, 1))        // => boolean true
end subroutine
