// What masks show to people in Germany, what scripts read of them, and what stays plain.
global type decimalcomma from nonvisualobject
end type

public subroutine test_people_see_their_signs ()
    decimal amount = 1234.5
    double rate = 0.125e0
    datetime moment = DateTime(Date(2026, 3, 5), Time(14, 7, 9))
    String(amount, "#,##0.00")                  // => 1 234,50
    String(amount, "[general]")                 // => 1234,5
    String(rate, "0.0#%")                       // => 12,5%
    String(7, "#,##0.00")                       // => 7,00
    String(moment, "[general]")                 // => 05.03.2026 14:07:09
    String(Date(moment), "[shortdate]")         // => 05.03.2026
    String(moment, "dddd, d. mmmm")             // => Donnerstag, 5. März
end subroutine

public subroutine test_programs_get_plain_texts ()
    decimal amount = 1234.5
    date day = Date(2026, 3, 5)
    String(amount)                              // => 1234.5
    String(amount, "")                          // => 1234.5
    String(day)                                 // => 2026-03-05
    DayName(day)                                // => Thursday
end subroutine

public subroutine test_both_are_read ()
    decimal amount = 1234.5
    string typed = "12,50"
    Dec(typed)                                  // => decimal 12.50
    IsNumber(typed)                             // => true
    Dec("1,250")                                // => decimal 1.250
    Dec("1.250")                                // => decimal 1.250
    Long("1.234.567")                           // => long 1234567
    Double("-1.234,5")                          // => double -1234.5
    Dec(String(amount, "#,##0.00"))             // => decimal 1234.50
    Date(String(Date(2026, 3, 5), "[shortdate]")) // => date 2026-03-05
    IsNumber("1,2,3")                           // => false
end subroutine

public subroutine test_the_day_comes_first ()
    string typed = "05/03/2026", other = "12/31/2026"
    any unknown = typed
    Date(typed)                                 // => date 2026-03-05
    Date(unknown)                               // => date 2026-03-05
    DateTime(typed + " 14:07")                  // => datetime 2026-03-05 14:07:00
    Time(typed + " 14:07")                      // => time 14:07:00
    IsDate(typed)                               // => true
    IsDate(other)                               // => false
    Date(other)                                 // => date 1900-01-01
    Date("05/03/2026")                          // => date 2026-05-03
    Date("31/12/2026")                          // => date 1900-01-01
    Time("05/03/2026 14:07")                    // => time 14:07:00
    DateTime("31/12/2026 14:07")                // => null datetime
    Date("2026-03-05")                          // => date 2026-03-05
end subroutine
