// An item of a result: the array's function runs before those of the subscript, which can't change the array.
type thing from nonvisualobject
    string name
end type

on thing.destroy
    ended += name
end on

shared string ended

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

private function thing[] things (long count)
    thing made[]
    long i
    for i = 1 to count
        made[i] = create thing
        made[i].name = String(i)
    end for
    return made
end function

private function string[] names (long count)
    string made[]
    if count = 0 then made = null
    if count > 0 then made[count] = "n"
    return made
end function

private function long[] from_three ()
    long made[3 to 7]
    return made
end function

// The result ends with the question.
public subroutine test_sizes ()
    long round
    for round = 1 to 20
        ended = ""
        UpperBound(things(3)) * 10 + UpperBound(names(4)) + UpperBound(all_kept())  // => long 37
        ended                               // => 123
        IsNull(UpperBound(names(0)))        // => true
        UpperBound(from_three()) + LowerBound(from_three())  // => long 6
    end for
end subroutine
