// Lists of constants are made anew each time: the first one by the handler, the others by a step.
type holder from nonvisualobject
    double x
end type

global type lists from nonvisualobject
end type

public subroutine test_each_list_is_its_own ()
    long round, numbers[]
    string told, names[]
    for round = 1 to 3
        names = {"Ada", "", "Grace"}
        numbers = {-5, 70000, 3}
        names[1] += "!"
        names[4] = names[1] + String(round)
        numbers[2] += round
        told += names[1] + names[2] + names[4] + String(numbers[1] + numbers[2]) + " "
    end for
    Trim(told)                  // => Ada!Ada!169996 Ada!Ada!269997 Ada!Ada!369998
    UpperBound(names)           // => long 4
end subroutine

public subroutine test_all_types ()
    int round, small[]
    longlong wide[]
    double real_ones[]
    decimal{2} money[]
    boolean flags[]
    char letters[]
    any mixed[]
    long many[], pair[2]
    for round = 1 to 3
        small = {1, -2}
        wide = {5000000000, 1}
        real_ones = {1.5e0, -2e10}
        money = {0.195, -7, 12345678901234567890.125}
        flags = {true, false}
        letters = {"x", "yes"}
        mixed = {1, "two", 3.5}
        many = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25}
        pair = {7, 8}
    end for
    small[2]                    // => integer -2
    wide[1]                     // => longlong 5000000000
    real_ones[2]                // => double -20000000000
    money[1]                    // => decimal 0.20
    money[2]                    // => decimal -7.00
    money[3]                    // => decimal 12345678901234567890.13
    flags[1]                    // => true
    letters[2]                  // => y
    mixed[2]                    // => two
    many[25]                    // => long 25
    UpperBound(many)            // => long 25
    pair[2]                     // => long 8
end subroutine

public subroutine test_bounds ()
    long round, three[3], pair[-1 to 0]
    string days[0 to 1], told
    decimal{1} table[2, 1]
    for round = 1 to 3
        days = {"a", "b"}
        three = {7, 8}
        pair = {round, 5}
        pair = {6, 5}
        table = {1.25, 2}
        told += days[0] + days[1] + String(three[2] + three[3] + pair[-1]) + String(table[1, 1]) + " "
        days[1] += "c"
        pair[-1] = 0
    end for
    Trim(told)                  // => ab141.3 ab141.3 ab141.3
    days[1]                     // => bc
    LowerBound(pair)            // => long -1
end subroutine

public function string[] told ()
    return {"a", "b"}
end function

public subroutine test_lists_in_expressions ()
    long round, found = 0
    for round = 1 to 3
        if told() = {"a", "b"} then found++
    end for
    found                       // => long 3
end subroutine

public function long count (string given[])
    return UpperBound(given)
end function

public subroutine test_a_list_behind_a_field_that_is_assigned ()
    holder all[]
    long round
    for round = 1 to 3
        all[2] = create holder
        all[2].x = count({"a", "b"})
        all[2].x                // => 2
    end for
end subroutine
