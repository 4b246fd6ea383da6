// Values of every type as numbers, and numbers as their usual text.
global type numbertexts from nonvisualobject
end type

public subroutine test_texts_are_read ()
    string nothing = null
    Integer("12.9")                                                 // => integer 12
    Integer("-12.9")                                                // => integer -12
    Integer("70000")                                                // => integer 4464
    Integer("abc")                                                  // => integer 0
    Integer("")                                                     // => integer 0
    Integer(nothing)                                                // => null integer
    Long(" +1,234,567 ")                                            // => long 1234567
    Long("12 apples")                                               // => long 0
    Long("1,23")                                                    // => long 0
    Long("1e3")                                                     // => long 1000
    Long("2147483647")                                              // => long 2147483647
    Long("2147483648")                                              // => long -2147483648
    Long(Char(55))                                                  // => long 7
    Long(Fill("0", 99) + "7")                                       // => long 7
    Long(Fill("0", 100) + "7")                                      // => long 0
    Byte("257")                                                     // => byte 1
    Byte("-1")                                                      // => byte 255
    Long("-12.75")                                                  // => long -12
    Long("-")                                                       // => long 0
    Long("1.2.3")                                                   // => long 0
    Longlong("12.9")                                                // => longlong 12
    Longlong("1e3")                                                 // => longlong 1000
    Longlong("9007199254740993")                                    // => longlong 9007199254740993
    Longlong("-9223372036854775808")                                // => longlong -9223372036854775808
    Longlong("99999999999999999999")                                // => longlong 9223372036854775807
    Longlong(nothing)                                               // => null longlong
    Real("1.5e2")                                                   // => real 150
    Real(nothing)                                                   // => null real
    Double("-.5")                                                   // => double -0.5
    String(Double("-0"))                                            // => 0
    Double("7.")                                                    // => double 7
    Double("1234567890.12345")                                      // => double 1234567890.12345
    Double("NaN")                                                   // => double 0
    Double(nothing)                                                 // => null double
    Dec("1.250")                                                    // => decimal 1.250
    Dec("12345678901234567890.1234567890123")                       // => decimal 12345678901234567890.1234567890123
    Dec("-0.00")                                                    // => decimal 0.00
    Dec("-7.")                                                      // => decimal -7
    Dec("1e40")                                                     // => decimal 0
    Dec(nothing)                                                    // => null decimal
    IsNumber("1.5e3")                                               // => true
    IsNumber("")                                                    // => false
    IsNumber(nothing)                                               // => null boolean
end subroutine

public subroutine test_other_values_are_converted ()
    any held = 3.75
    long list[] = {5}
    Integer(70000)                                                  // => integer 4464
    Long(-3.99)                                                     // => long -3
    Long(held)                                                      // => long 3
    Double(held)                                                    // => double 3.75
    Dec(0.1e0)                                                      // => decimal 0.1
    Longlong(3e10)                                                  // => longlong 30000000000
    Integer(true)                                                   // => integer 0
    Long(Today())                                                   // => long 0
    held = this
    Long(held)                                                      // => long 0
    held = list
    Long(held)                                                      // => long 0
    Long(null)                                                      // => null long
    Long2(1, 1)                                                     // => long 65537
    Long2(-1, 0)                                                    // => long 65535
    Long2(0, -1)                                                    // => long -65536
    Long2(null, 1)                                                  // => null long
    Longlong2(1, 1)                                                 // => longlong 4294967297
    Longlong2(4294967295, 4294967295)                               // => longlong -1
    Longlong2(1, null)                                              // => null longlong
end subroutine

public subroutine test_blobs_hold_numbers_as_they_are_stored ()
    blob room = Blob(Space(8))
    decimal three = 3
    Long(ToAnsi("abc"))                                             // => long 0
    Long(ToAnsi("abcde"))                                           // => long 1684234849
    Integer(ToAnsi("ab"))                                           // => integer 25185
    Byte(ToAnsi("a"))                                               // => byte 97
    BlobEdit(room, 1, 2.5e0)
    Double(room)                                                    // => double 2.5
    BlobEdit(room, 1, -12.340)
    Dec(room)                                                       // => decimal -12.340
    Dec(BlobMid(room, 1, 15))                                       // => decimal 0
    Dec(ToAnsi(Fill("B", 16))) + 1 / three                          // => decimal 0.333333333333333333333333333333333
end subroutine

public subroutine test_numbers_are_written ()
    long nothing = null
    ulong large = 4294967295
    decimal{2} money = 5
    String(-5)                                                      // => string -5
    String(large)                                                   // => 4294967295
    String(Byte(200))                                               // => 200
    String(Longlong("-9223372036854775808"))                        // => -9223372036854775808
    String(money)                                                   // => 5.00
    String(Real("0.1"))                                             // => 0.1
    String(1e21)                                                    // => 1e+21
    String(1 / 4)                                                   // => 0.25
    String(nothing)                                                 // => null string
    String(nothing, "")                                             // => ""
    String(5, null)                                                 // => null string
    String(true)                                                    // => string true
    String(Char(65))                                                // => string A
    any held = this
    String(held)                                                    // => ""
end subroutine
