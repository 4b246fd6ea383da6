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
