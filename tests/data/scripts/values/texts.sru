// The functions on texts. Those that count bytes do so in UTF-8 here.
global type texts from nonvisualobject
end type

public subroutine test_parts ()
    Left("abc", 2)                                                  // => ab
    Left("abc", -1)                                                 // => ""
    Right("abc", 2)                                                 // => bc
    Right("abc", 10)                                                // => abc
    Mid("abc", -5)                                                  // => abc
    Mid("abc", 2, 1)                                                // => b
    Mid("abc", 4)                                                   // => ""
    Mid("abc", 2, -1)                                               // => ""
    Mid("abc", 2, 2147483647)                                       // => bc
    Mid("abc", 2, null)                                             // => null string
    Replace("abcdef", 3, 0, "XY")                                   // => abXYcdef
    Replace("abc", 10, 2, "Z")                                      // => abcZ
    Replace("abc", 0, 1, "Z")                                       // => Zbc
    Replace("abc", 1, 1, null)                                      // => null string
    Fill("abc", 7)                                                  // => abcabca
    Fill("abc", 2)                                                  // => ab
    Fill("", 5)                                                     // => ""
    Space(-3)                                                       // => ""
    Space(2)                                                        // => "  "
    Trim("  a b ~t ")                                               // => "a b ~t"
    Trim("~t a~r~n", true)                                          // => a
    LeftTrim(" a ", null)                                           // => "a "
    RightTrim(" a ")                                                // => " a"
end subroutine

public subroutine test_searching ()
    Pos("abcabc", "b", 3)                                           // => long 5
    Pos("abc", "")                                                  // => long 0
    Pos("abc", "c", 4)                                              // => long 0
    Pos("abc", "a", 0)                                              // => long 0
    Pos(null, "a")                                                  // => null long
    Pos(Fill("ab", 40) + "c", "abc")                                // => long 39
    LastPos("abcabc", "bc")                                         // => long 5
    LastPos("abcabc", "bc", 5)                                      // => long 2
    LastPos("abc", "a", 0)                                          // => long 0
    LastPos("a", "abc")                                             // => long 0
end subroutine

public subroutine test_characters ()
    Char(65)                                                        // => character A
    Char(65601)                                                     // => character A
    Char("ab")                                                      // => character a
    Asc(Char(ToAnsi("a")))                                          // => integer 0
    Char(Blob("é"))                                                 // => character é
    Char(null)                                                      // => null character
    Asc("€")                                                        // => integer 8364
    Len("😀")                                                        // => long 2
    WordCap(Char(55296) + "ABC") = Char(55296) + "abc"  // => true
    WordCap("hELLO o'NEIL  éA~tB")                                  // => "Hello O'neil  Éa~tb"
    Upper("straße é")                                               // => STRAßE É
    Reverse("a😀b😁")                                                 // => 😁b😀a
    Reverse(null)                                                   // => null string
end subroutine

public subroutine test_bytes ()
    LenA("aé€")                                                     // => long 6
    LenA(Left("😀", 1))                                              // => long -1
    LeftA("aé€", 5)                                                 // => aé
    RightA("aé€", 4)                                                // => €
    MidA("€é€", 2, 6)                                               // => é
    PosA("aé€", "€")                                                // => long 4
    LastPosA("é€é", "é", 6)                                         // => long 1
    ReplaceA("aé€", 2, 2, "o")                                      // => ao€
    FillA("é", 5)                                                   // => éé
    AscA("é")                                                       // => integer 195
    CharA(300)                                                      // => character ,
    Asc(CharA(456))                                                 // => integer 200
end subroutine

public subroutine test_right_to_left ()
    IsArabic("سa")                                                  // => true
    IsHebrew("aש")                                                  // => false
    IsHebrew("")                                                    // => false
    IsAllHebrew("שלום")                                             // => true
    IsAllArabic("")                                                 // => true
    IsArabicAndNumbers("س12")                                       // => true
    IsHebrewAndNumbers("ש1a")                                       // => false
    AnyArabic("aس")                                                 // => true
    AnyHebrew("")                                                   // => false
    AnyHebrew(null)                                                 // => null boolean
end subroutine

public subroutine test_units ()
    PixelsToUnits(-100, xpixelstounits)                             // => integer -457
    PixelsToUnits(100, ypixelstounits)                              // => integer 400
    UnitsToPixels(100, xunitstopixels)                              // => integer 22
    UnitsToPixels(2, yunitstopixels)                                // => integer 1
    UnitsToPixels(null, yunitstopixels)                             // => null integer
end subroutine
