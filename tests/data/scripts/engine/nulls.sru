// Nulls that have no type, and results that are missing.
type counter from nonvisualobject
    long count
    boolean counts
end type

public function long counted ()
    return count
end function

type pair from structure
    long first, second
end type

global type nulls from nonvisualobject
    long counts[]
    private string few[3]
end type

public subroutine test_only_a_null_with_a_type_is_computed_with ()
    long whole = null
    any typed = whole, bare = null
    typed + 1                   // => null long
    IsNull(bare)                // => true
    whole = bare                // fails 91
    bare + 1                    // => error 40
end subroutine

// Null for the second day, which the routine was not translated for.
public function long place_of (date day)
    long places[] = {7, 8, 9}
    return places[Mod(Abs(Day(day)), 3) + 1]
end function

public subroutine test_a_part_of_a_null_date ()
    date day = Date(2026, 5, 6), none = null
    place_of(day)               // => 7
    place_of(none)              // => error
    IsNull(DaysAfter(day, none)) and IsNull(RelativeDate(none, 1))    // => true
end subroutine

public subroutine test_a_null_text_as_characters ()
    string text = null
    char letters[] = text, pair[2] = text
    IsNull(letters) and IsNull(pair)    // => true
    text = "ab"
    letters = text
    letters[2]                          // => b
end subroutine

event type string silent ()
end event

event type long leaving ()
    return
end event

event type string cancelled ()
    try
        try
            return "stale"
        finally
            throw create runtimeerror
        end try
    catch (runtimeerror problem)
    end try
end event

public subroutine test_events_that_name_no_result_give_null ()
    event silent()              // => null string
    event leaving() + 1         // => null long
    event cancelled()           // => null string
    any held = event silent()
    held + "a"                  // => null string
end subroutine

event type pair unpaired ()
end event

public function long filled (pair given)
    pair other
    other.second = 7
    given = other
    return given.second
end function

public subroutine test_a_null_structure_gets_a_value ()
    filled(event unpaired())    // => long 7
end subroutine

public subroutine nothing ()
end subroutine

public subroutine test_a_subroutine_gives_no_value ()
    any held = this.dynamic nothing(), copy = held
    long number
    number = copy               // fails 63
end subroutine

public function long sum_of (counter each[])
    long i, total = 0
    for i = 1 to UpperBound(each)
        if each[i].counts or each[i].count > 5 then total += each[i].count
        if each[i].count < 3 then total = total + each[i].counted()
    end for
    return total
end function

public subroutine test_nulls_that_come_late_from_other_objects ()
    counter all[3]
    long i, j
    for i = 1 to 3
        all[i] = create counter
        all[i].count = i
        all[i].counts = true
    end for
    for j = 1 to 3
        sum_of(all)                     // => 9
    end for
    all[2].counts = null
    sum_of(all)                         // => 7
    all[3].count = null
    sum_of(all)                         // => null long
    all[3].counts = null
    sum_of(all)                         // => 4
    i = all[3].counted()
    IsNull(i)                           // => true
    i = all[3].count
    IsNull(i)                           // => true
    all[3].count = 1
    i = all[3].count + all[3].counted()
    i                                   // => 2
end subroutine

// Nothing is written without a word.
public subroutine test_items_of_null_arrays ()
    long own[], i
    own = null
    own[1] = 5                  // fails 46
    counts = null
    few = null
    for i = 1 to 3
        counts[i] = 5           // fails 46
        few[i] = "a"            // fails 46
    end for
    counts = {1, 2}
    counts[3] = 3
    counts[3]                   // => 3
end subroutine
