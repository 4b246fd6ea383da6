// Dates and times: made of other values, taken apart, moved and measured.
global type datetexts from nonvisualobject
end type

// The compiler reads texts that it knows by itself.
public function string late (string text)
    return text
end function

public subroutine test_texts_are_read ()
    Date(late("2024-02-29"))                                        // => date 2024-02-29
    Date(late("12/31/49"))                                          // => date 2049-12-31
    Date(late("Mar 5, 2026"))                                       // => date 2026-03-05
    Date(late("2026-03-05 10:11:12"))                               // => date 2026-03-05
    Date(late("0001-01-01"))                                        // => date 0001-01-01
    Date(late("9999-12-31"))                                        // => date 9999-12-31
    Date(late("2023-02-29"))                                        // => date 1900-01-01
    Date(late(""))                                                  // => date 1900-01-01
    Date(late(null))                                                // => null date
    Time(late("1:02 pm"))                                           // => time 13:02:00
    Time(late("2026-03-05 10:11:12"))                               // => time 10:11:12
    Time(late("24:00"))                                             // => time 00:00:00
    Time(late(null))                                                // => null time
    DateTime(late("2026-03-05T10:11"))                              // => datetime 2026-03-05 10:11:00
    DateTime(late("2026-03-05"))                                    // => datetime 2026-03-05 00:00:00
    DateTime(late("10:11"))                                         // => null datetime
    IsDate("2024-02-29")                                            // => true
    IsDate("2023-02-29")                                            // => false
    IsTime("23:59:60")                                              // => false
    IsTime(late(null))                                              // => null boolean
end subroutine

public subroutine test_they_are_made_of_numbers ()
    Date(2024, 2, 29)                                               // => date 2024-02-29
    Date(2023, 2, 29)                                               // => date 1900-01-01
    Date(1900, 1, 0)                                                // => date 1900-01-01
    Date(0, 0, 0)                                                   // => date 1900-01-01
    Date(67560, 1, 2)                                               // => date 1900-01-01
    Date(2024, null, 1)                                             // => date 1900-01-01
    Date(null, 1, 1)                                                // => null date
    Time(23, 59, 59)                                                // => time 23:59:59
    String(Time(1, 2, 3, 999999), "ss.ffffff")                      // => 03.999999
    Time(24, 0, 1)                                                  // => time 00:00:00
    Time(257, 0, 0)                                                 // => time 00:00:00
    Time(1, 257, 0)                                                 // => time 00:00:00
    Time(4294967297, 0, 0)                                          // => time 00:00:00
    Time(1, 2, 3, 1000000)                                          // => time 00:00:00
    Time(1, 2, 3, -1)                                               // => time 00:00:00
    Time(1, null, 3)                                                // => time 00:00:00
    Time(null, 2, 3)                                                // => null time
end subroutine

public subroutine test_they_are_made_of_each_other ()
    date day = Date(2026, 3, 5), no_day = null
    time hour = Time(10, 11, 12), no_hour = null
    datetime both = DateTime(day, hour)
    both                                                            // => datetime 2026-03-05 10:11:12
    Date(both)                                                      // => date 2026-03-05
    Time(both)                                                      // => time 10:11:12
    DateTime(both) = both                                           // => true
    DateTime(day)                                                   // => datetime 2026-03-05 00:00:00
    DateTime(hour)                                                  // => datetime 1900-01-01 10:11:12
    Date(hour)                                                      // => date 1900-01-01
    DateTime(no_day, hour)                                          // => null datetime
    DateTime(day, no_hour)                                          // => null datetime
    Date(5)                                                         // => date 1900-01-01
    DateTime(5)                                                     // => null datetime
    String(day)                                                     // => 2026-03-05
    String(Time(0, 0, 0))                                           // => 00:00:00
    String(DateTime(day))                                           // => 2026-03-05 00:00:00
end subroutine

public subroutine test_blobs_hold_texts_or_records ()
    blob stored = Blob(Space(6))
    Date(Blob("2026-03-05 10:11"))                                  // => date 2026-03-05
    Time(Blob("2026-03-05 10:11"))                                  // => time 10:11:00
    Time(Blob("10:11:12"))                                          // => time 10:11:12
    BlobEdit(stored, 1, DateTime("2026-03-05 10:11:12"))
    DateTime(stored)                                                // => datetime 2026-03-05 10:11:12
    Date(BlobMid(stored, 1, 11))                                    // => date 1900-01-01
    DateTime(BlobMid(stored, 1, 11))                                // => null datetime
    // Marked as a date alone, and as a time alone.
    SetByte(stored, 9, 255)
    DateTime(stored)                                                // => datetime 2026-03-05 00:00:00
    SetByte(stored, 9, 10)
    BlobEdit(stored, 5, Integer(32769))
    DateTime(stored)                                                // => datetime 1900-01-01 10:11:12
end subroutine

public subroutine test_parts ()
    date sunday = Date(2026, 12, 27)
    time late = Time(23, 58, 57)
    Year(sunday)                                                    // => integer 2026
    Month(sunday)                                                   // => integer 12
    Day(sunday)                                                     // => integer 27
    DayNumber(sunday)                                               // => integer 1
    DayName(sunday)                                                 // => Sunday
    DayName(RelativeDate(sunday, -1))                               // => Saturday
    Year(Date(900, 1, 1))                                           // => integer -1
    Hour(late)                                                      // => integer 23
    Minute(late)                                                    // => integer 58
    Second(late)                                                    // => integer 57
    Day(null)                                                       // => null integer
    DayName(null)                                                   // => null string
    Hour(null)                                                      // => null integer
end subroutine

public subroutine test_distances ()
    date first = Date(1900, 1, 1), leap = Date(2024, 2, 29)
    DaysAfter(Date("2020-01-10"), Date("2020-01-01"))               // => long -9
    DaysAfter(first, leap)                                          // => long 45349
    RelativeDate(first, DaysAfter(first, leap))                     // => date 2024-02-29
    RelativeDate(leap, 366)                                         // => date 2025-03-01
    RelativeDate(leap, 2147483647)                                  // => date 1900-01-01
    RelativeDate(leap, null)                                        // => null date
    DaysAfter(null, leap)                                           // => null long
    SecondsAfter(Time("10:00"), Time("9:59"))                       // => long -60
    SecondsAfter(Time("10:00"), null)                               // => null long
    RelativeTime(Time("10:15:30.5"), 3600) = Time("11:15:30")       // => true
    RelativeTime(Time("23:00"), 7200)                               // => time 23:59:59
    RelativeTime(Time("23:00"), 2147483647)                         // => time 23:59:59
    RelativeTime(Time("1:00"), -7200)                               // => time 00:00:00
    RelativeTime(null, 1)                                           // => null time
end subroutine

// Today and Now hold the whole moment, of which only their half counts.
public subroutine test_the_present ()
    date day = Today()
    time hour = Now()
    any held = day
    Year(day) >= 2024                                               // => true
    day = Date(Year(day), Month(day), Day(day))                     // => true
    held = Date(String(day))                                        // => true
    DateTime(day) = DateTime(String(day))                           // => true
    Date(DateTime(hour))                                            // => date 1900-01-01
    hour <= Time(23, 59, 59, 999999)                                // => true
end subroutine
