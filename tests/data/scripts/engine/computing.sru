// System functions that only compute, called by routines that translated code calls.
global type computing from nonvisualobject
    double ratio
    long count
end type

public function double angle (double sine)
    return ArcSin(sine) + 1
end function

public function string shown (any value, string form)
    return "<" + String(value, form) + ">"
end function

public function long last_of (readonly long items[], long position, string unused)
    return items[position]
end function

public function long[] numbers (long count)
    long made[], i
    for i = 1 to count
        made[i] = i
    end for
    return made
end function

public function string named (long number)
    string made
    made = "n" + String(number)
    return made
end function

public subroutine test_errors ()
    angle(0)                            // => double 1
    angle(2)                            // => error 107
    angle(0)                            // => double 1
end subroutine

public subroutine test_arguments ()
    any held = 5
    char letter = "x"
    string text = "abc"
    shown(held, "00")                   // => <05>
    shown(letter, "")                   // => <x>
    Asc(letter) + Asc(text)             // => long 217
    Long("12" + String(3)) + Long(4.9)  // => long 127
    Round(2.345, 2) + Round(1e3 / 8, 0) // => decimal 127.35
    Truncate(-7.89, 1)                  // => decimal -7.8
    Day(RelativeDate(Date("2026-02-28"), 1))         // => integer 1
    text += Reverse(text) + Fill("-", 3)
    text                                // => abccba---
end subroutine

// An array that is lent stays as it was, whatever else is computed.
public subroutine test_lent_arrays ()
    long items[]
    string none
    items = numbers(5)
    last_of(items, Long("5"), String(items[1])) // => long 5
    items[5] = 7
    last_of(items, 5, named(3))         // => long 7
    SetNull(none)
    IsNull(Long(none))                  // => boolean true
end subroutine

public function long doubled (long number)
    long twice = 0
    twice = number * 2
    if IsNull(twice) then return -1
    return twice
end function

public function double scaled (double factor)
    double sum = 0, none
    sum += factor * ratio
    sum = sum + half(count)
    if sum > 1 then return sum
    if IsNull(sum) then return -1
    return 0
end function

public function double half (long number)
    return number / 2
end function

// What was never null before.
public subroutine test_late_nulls ()
    long none, i, total = 0
    double no_ratio
    SetNull(none)
    SetNull(no_ratio)
    doubled(4)                          // => long 8
    doubled(none)                       // => long -1
    doubled(5)                          // => long 10
    ratio = 2
    count = 3
    scaled(2)                           // => double 5.5
    ratio = no_ratio
    scaled(2)                           // => double -1
    ratio = 1
    count = none
    scaled(2)                           // => double -1
    count = 1
    scaled(no_ratio)                    // => double -1
    scaled(0)                           // => double 0
    for i = 1 to 3
        total += i
        if i = 2 then total = none
    end for
    IsNull(total)                       // => boolean true
end subroutine

// A text from a function is no slower to walk through than one that grew.
public subroutine test_known_lengths ()
    string filled, joined
    long i, total = 0
    filled = Fill("ab", 300000)
    for i = 1 to Len(filled)
        if Mid(filled, i, 1) = "a" then total++
    end for
    total                               // => long 150000
    joined = String("x", "@@") + Reverse("abc")
    Len(joined) = Len(Trim(joined + "  ")) // => boolean true
end subroutine
