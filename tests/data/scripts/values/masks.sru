// String with a display mask.
global type masks from nonvisualobject
end type

public subroutine test_numbers ()
    String(1234567.891, "#,##0.00")                                 // => 1,234,567.89
    String(-1234.5, "$#,##0.00")                                    // => -$1,234.50
    String(999.995, "#,##0.00")                                     // => 1,000.00
    String(5, "0,000")                                              // => 0,005
    String(123, "#,###")                                            // => 123
    String(7, "000")                                                // => 007
    String(12345, "0")                                              // => 12345
    String(0, "#")                                                  // => ""
    String(0.5, "#.##")                                             // => .5
    String(5, "0.##")                                               // => 5
    String(5.1, "0.0##")                                            // => 5.1
    String(0.05, "0.#0")                                            // => 0.05
    String(12.5, ".00")                                             // => 12.50
    String(0.5, "0")                                                // => 1
    String(-2.5, "0")                                               // => -3
    String(0.0004, "0.00")                                          // => 0.00
    String(0.005, "0.00")                                           // => 0.01
    String(1.005e0, "0.00")                                         // => 1.01
    String(Real("0.1"), "0.0000000000")                             // => 0.1000000000
    String(0.1234, "0.0%")                                          // => 12.3%
    String(0, "0%")                                                 // => 0%
    String(5551234567, "(000) 000-0000")                            // => (555) 123-4567
    String(5, "No. 0, please.")                                     // => No. 5, please.
    String(5, "0.00 EUR")                                           // => 5.00 EUR
    String(5, '\#0 "0;%"')                                          // => #5 0;%
    String(-1.50, "[general] kg")                                   // => -1.50 kg
end subroutine

public subroutine test_exponents ()
    String(12345, "0.00E+00")                                       // => 1.23E+04
    String(-0.00012, "0.0e-0")                                      // => -1.2e-4
    String(12345, "00.0e-0")                                        // => 12.3e3
    String(9.999, "0.00E+0")                                        // => 1.00E+1
    String(0, "0.0E+00")                                            // => 0.0E+00
    String(1.5e-300, "0.0E+0")                                      // => 1.5E-300
end subroutine

public subroutine test_limits_of_numbers ()
    String(Longlong("-9223372036854775808"), "#,##0")               // => -9,223,372,036,854,775,808
    String(Dec("99999999999999999999999999999999.5"), "0")          // => 100000000000000000000000000000000
    String(1e21, "0.0")                                             // => 1000000000000000000000.0
    String(1e-7, "0.00000000")                                      // => 0.00000010
    String(1e-300, "0.00")                                          // => 0.00
    Len(String(1e308, "#,##0"))                                     // => 411
    Len(String(1e308, "0." + Fill("0", 400)))                       // => 511
    String(-Exp(1000), "0.00")                                      // => -Infinity
end subroutine

public subroutine test_sections ()
    string all = "0.00;(0.00);nil;unknown"
    decimal no_decimal = null
    double no_double = null
    long no_long = null
    String(1, all)                                                  // => 1.00
    String(-1, all)                                                 // => (1.00)
    String(0, all)                                                  // => nil
    String(-0.004, all)                                             // => nil
    String(no_decimal, all)                                         // => unknown
    String(no_double, all)                                          // => unknown
    String(no_long, all)                                            // => unknown
    String(no_long, "0.00")                                         // => ""
    String(no_long, "0;;;0.0")                                      // => 0.0
    String(-0.004, "0.00")                                          // => 0.00
    String(-1, "0;;;none")                                          // => -1
    String(0, "0;;;none")                                           // => 0
    String(0, "0;;''")                                              // => ""
    String(-1, "yes")                                               // => yes
    String(0.001, "up;down;flat")                                   // => up
end subroutine

public subroutine test_dates_and_times ()
    datetime moment = DateTime("2026-03-05 14:07:09.012345"), nothing = null
    String(moment, "d dd ddd dddd")                                 // => 5 05 Thu Thursday
    String(moment, "m mm mmm mmmm")                                 // => 3 03 Mar March
    String(moment, "yy YYYY")                                       // => 26 2026
    String(moment, "yyyy-mm-ddThh:mm:ss")                           // => 2026-03-05T14:07:09
    String(moment, "h:m, d.m.")                                     // => 14:7, 5.3.
    String(moment, "mm:ss.fff")                                     // => 07:09.012
    String(moment, "hh mmm")                                        // => 14 Mar
    String(moment, "h:mm AM/PM")                                    // => 2:07 PM
    String(Time("0:30"), "hh a/p")                                  // => 12 a
    String(Time("12:30"), "h am/pm")                                // => 12 pm
    String(moment, "'day' d at \h")                                 // => day 5 at h
    String(moment, "[ShortDate] [TIME]")                            // => 2026-03-05 14:07:09
    String(moment, "[LONGDATE]")                                    // => Thursday, March 5, 2026
    String(moment, "[GENERAL]")                                     // => 2026-03-05 14:07:09
    String(Time(moment), "[SHORTDATE]")                             // => 1900-01-01
    String(Date(moment), "[TIME]")                                  // => 00:00:00
    String(Date(1, 1, 1), "ddd yyyy")                               // => Mon 0001
    String(nothing, "yyyy")                                         // => ""
    String(nothing, "yyyy;no date")                                 // => no date
    Len(String(moment, Fill("dddd ", 800)))                         // => 511
end subroutine

public subroutine test_texts ()
    string nothing = null
    char no_char = null
    boolean no_truth = null
    String("5551234567", "(@@@) @@@-@@@@")                          // => (555) 123-4567
    String("Ada", "Dear @,")                                        // => Dear Ada,
    String("a", "@-@-@")                                            // => a--
    String("😀😀", "@ @")                                             // => 😀 😀
    String("Ada", "")                                               // => Ada
    String("Ada", "<[General]>")                                    // => <Ada>
    String("secret", "***")                                         // => ***
    String(true, "@!")                                              // => true!
    String(nothing, "@;n/a")                                        // => n/a
    String(no_char, "@;n/a")                                        // => n/a
    String(no_truth, "@;n/a")                                       // => n/a
    String(nothing, "<@>")                                          // => ""
    Len(String(Space(70000), "<@>"))                                // => 70002
end subroutine

public subroutine test_wrong_masks ()
    String(5, "0 'open")                                            // => ""
    String(5, "0\")                                                 // => ""
    String(5, "[RED]0")                                             // => ""
    String(5, "0;0;0;0;0")                                          // => ""
    String(5, "0.00.00")                                            // => ""
    String(5, "0E+0 0")                                             // => ""
    String(5, "0 [GENERAL]")                                        // => ""
    String(5, "0" + Char(64976))                                    // => ""
    String(5, Fill("0", 512))                                       // => ""
    Len(String(5, Fill("0", 511)))                                  // => 511
    String(Today(), "ddddd")                                        // => ""
    String(Today(), "d;a;b")                                        // => ""
    String(Today(), "[TIME")                                        // => ""
    String("a", "@ [x]")                                            // => ""
end subroutine

public subroutine test_addresses_without_a_text ()
    String(0, "Address")                                            // => ""
    String(8, "address")                                            // => ""
    String(Longlong(-1), "ADDRESS")                                 // => ""
end subroutine
