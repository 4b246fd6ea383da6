// Counting loops of all lengths and directions, and what they do in each round without leaving translated code.
global type rounds from nonvisualobject
end type

public function string counted (long last, long stride)
    long i, by = 0, seen = 0
    if stride = 2 then by = 2
    if stride = -1 then by = -1
    for i = 1 to last step by
        seen = seen * 10 + i
    end for
    return String(seen) + " " + String(i)
end function

public subroutine test_computed_steps ()
    long nothing = null
    counted(6, 2)                                               // => 135 7
    counted(0, -1)                                              // => 10 -1
    counted(6, 0)                                               // => 0 1
    counted(nothing, 2)                                         // => 0 1
end subroutine

public function string while_the_end_changes ()                 // => string 3 4
    long i = 1, last = 9, seen = 0, nothing = null
    while i <= last
        seen++
        if i = 3 then last = nothing
        i++
    end while
    return String(seen) + " " + String(i)
end function

public function string downwards_and_long ()                    // => string 321 0 66
    long i, seen = 0, sum = 0, j
    for i = 3 to 1 step -1
        seen = seen * 10 + i
    end for
    for j = 1 to 3
        sum = sum + j + j + j + j + j + j + j + j + j + j + j
    end for
    return String(seen) + " " + String(i) + " " + String(sum)
end function

public subroutine test_appending ()
    long i
    string texts[]
    decimal{2} amounts[]
    decimal loose[]
    date days[]
    rounds objects[]
    for i = 1 to 30
        texts[i] += "x"
        amounts[i] += 1.005
        loose[i] = 1.005
        days[i] = Date("2026-01-02")
        objects[i] = this
    end for
    texts[30]                                                   // => x
    amounts[30]                                                 // => 1.01
    loose[30]                                                   // => 1.005
    Day(days[30])                                               // => 2
    objects[30] = this                                          // => true
end subroutine

public subroutine test_copies_of_structures ()
    long i
    sale one, all[]
    for i = 1 to 3
        one.name += "x"
        one.amount += 1.5
        all[i] = one
    end for
    all[2].name + String(all[2].amount)                         // => xx3.00
    one = all[1]
    one.name = "other"
    all[1].name                                                 // => x
end subroutine

type sale from structure
    string name
    decimal{2} amount
end type
