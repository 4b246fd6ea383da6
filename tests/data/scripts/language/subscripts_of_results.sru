// An item of a result: the array's function runs before those of the subscript, which can't change the array.
global type subscripts_of_results from nonvisualobject
    string told
    long kept[] = {10, 20, 30}
end type

private function long[] all_kept ()
    told += "a"
    return kept
end function

private function long place_of (long given)
    told += "p"
    kept[given]++
    return given
end function

public subroutine test_order ()
    long sum, round
    for round = 1 to 50
        told = ""
        kept = {10, 20, 30}
        sum = all_kept()[place_of(2)] + all_kept()[place_of(all_kept()[1] - 9)]
    end for
    sum                                     // => long 30
    told                                    // => apaap
    kept[1] + kept[2]                       // => long 32
    all_kept()[place_of(3) + 1]             // => error 3
end subroutine
