global type loops from nonvisualobject
end type

public subroutine test_count_up_to_the_end_of_their_type ()
    long rounds, l
    int i, last = 32767
    byte b
    for b = 0 to 255
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 256
    rounds = 0
    for i = 32000 to last step 500
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 2
    rounds = 0
    for i = -32767 to -32768 step -1
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 2
    rounds = 0
    for l = 2147483646 to 2147483647
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 2
    longlong wide
    rounds = 0
    for wide = 9223372036854775806 to 9223372036854775807
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 2
    rounds = 0
    for wide = -9223372036854775807 to -9223372036854775808 step -1
        rounds++
        if rounds > 999 then exit
    end for
    rounds                                  // => 2
end subroutine

// Long enough to become machine code. Gives the rounds, and what the counter has behind them.
private function string counted (long first, long last, long by)
    long i, rounds
    for i = first to last step by
        rounds++
        if rounds > 9999 then exit
    end for
    return String(rounds) + " " + String(i)
end function
private function string counted_by_two (long first, long last)
    long i, rounds
    for i = first to last step 2
        rounds++
        if rounds > 9999 then exit
    end for
    return String(rounds) + " " + String(i)
end function
private function string counted_down (long first, long last)
    long i, rounds
    for i = first to last step -1
        rounds++
        if rounds > 9999 then exit
    end for
    return String(rounds) + " " + String(i)
end function
private function string counted_wide (longlong first, longlong last, longlong by)
    longlong i, rounds
    for i = first to last step by
        rounds++
        if rounds > 9999 then exit
    end for
    return String(rounds) + " " + String(i)
end function

public subroutine test_count_up_to_a_computed_end_of_their_type ()
    counted(2147480001, 2147483647, 1)      // => 3647 2147483647
    counted(2147480001, 2147483646, 2)      // => 1823 2147483647
    counted(2147480001, 2147483647, 4)      // => 912 2147483645
    counted(1, 2147483647, 2147483647)      // => 1 1
    counted(-2147480001, -2147483648, -1)   // => 3648 -2147483648
    counted(-2147480001, -2147483648, -3)   // => 1216 -2147483646
    counted(1, 3000, 2)                     // => 1500 3001
    counted(3000, 1, -2)                    // => 1500 0
    counted(1, 3000, 0)                     // => 0 1
    counted_by_two(2147480001, 2147483647)  // => 1824 2147483647
    counted_by_two(2147480000, 2147483647)  // => 1824 2147483646
    counted_by_two(1, 3000)                 // => 1500 3001
    counted_down(-2147480001, -2147483648)  // => 3648 -2147483648
    counted_down(3000, 1)                   // => 3000 0
    counted_wide(9223372036854772001, 9223372036854775807, 1)       // => 3807 9223372036854775807
    counted_wide(-9223372036854772001, -9223372036854775807, -2)    // => 1904 -9223372036854775807
end subroutine

public subroutine test_count_down_without_a_sign ()
    uint u
    string seen
    for u = 2 to 0 step -1
        seen += String(u)
        if Len(seen) > 9 then exit
    end for
    seen                                    // => 210
end subroutine

public subroutine test_keep_a_last_value_with_a_fraction ()
    long i, rounds
    double last = -0.5
    for i = 0 to last
        rounds++
    end for
    rounds                                  // => 0
end subroutine

// Gives which of the conditions hold.
private function string held (string text, long number, boolean found)
    string all
    if not (text >= "a" and text <= "f" or text = "x") then all += "a"
    if not (found or not text = "b") then all += "b"
    if not (number < 5 and not found) then all += "c"
    if not (number > 1 and number <= 4) and not text = "x" then all += "d"
    if not (text = "b" or number = 3) then all += "e"
    while not (number <= 4 or number = 7)
        return all
    end while
    return all + "f"
end function

public subroutine test_not_before_several_tests ()
    string no_text = null
    long no_number = null
    held("b", 4, false)                 // => bf
    held("z", 4, true)                  // => acef
    held("x", 6, false)                 // => ce
    held("z", 1, true)                  // => acdef
    held(no_text, 3, false)             // => bf
    held(no_text, 7, true)              // => cef
    held("b", no_number, false)         // => bf
    held("z", no_number, true)          // => aef
end subroutine
