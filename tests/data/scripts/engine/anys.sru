// What an any holds, used again and again in one place while its type changes.
type ended from nonvisualobject
    anys owner
end type

on ended.destroy
    if IsValid(owner) then owner.ends++
end on

type point from structure
    long x
end type

global type anys from nonvisualobject
    any held
    long ends
end type

public function any given (any value)
    return value
end function

public function string kind (any value)
    case ClassName(value)
        when "string", "integer"
            return "simple " + ClassName(value)
        when "ended"
            return "object"
    end case
    return ClassName(value)
end function

public subroutine test_types_that_change ()
    any values[] = {1, "two", 3.5, true, 1e3}, value
    string kinds
    long i, j
    values[6] = create ended
    for i = 1 to 3
        for j = 1 to 6
            value = given(values[j])
            held = value
            kinds += Left(kind(held), 8) + " "
        end for
    end for
    kinds = Mid(kinds, Len(kinds) / 3 * 2 + 1)
    kinds                               // => "simple i simple s decimal boolean double object "
end subroutine

public subroutine test_sums_that_change ()
    any values[] = {1e3, 7}, sum
    string kinds
    long i
    for i = 1 to 2
        sum = values[i] + values[i]
        kinds += ClassName(sum) + " "
    end for
    Trim(kinds)                         // => double long
end subroutine

public subroutine test_texts ()
    any letters = "abc", many = ""
    string text
    long i
    for i = 1 to 2000
        text += letters
        many = many + Mid(letters, Mod(i, 3) + 1, 1)
    end for
    Len(text)                           // => long 6000
    Right(many, 4)                      // => cabc
    letters = letters + letters
    letters                             // => abcabc
    letters + 1                         // => error 40
end subroutine

public subroutine finish_with (any number)
    string text = "x"
    try
        throw create runtimeerror
    finally
        text = number
        text += "y"
        ends = Len(text)
    end try
end subroutine

// While an exception waits, a finally block goes on behind a statement that fails.
public subroutine test_refused_in_a_finally_block ()
    ends = 0
    finish_with(5)                      // fails 19
    IsNull(ends)                        // => true
end subroutine

public subroutine compare_with (any number)
    ended last = create ended
    any keeper = last
    last.owner = this
    try
        throw create runtimeerror
    finally
        if keeper <> number then ends = 10
        if keeper and true then ends = 20
    end try
end subroutine

public subroutine test_objects_that_a_finally_block_compares ()
    ends = 0
    compare_with(5)                     // fails 19
    ends                                // => long 1
end subroutine

public subroutine test_objects_that_end ()
    ended last = create ended
    any keeper = last
    long i
    last.owner = this
    last = null
    ends = 0
    keeper = "gone"
    ends                                // => long 1
    for i = 1 to 3
        last = create ended
        last.owner = this
        keeper = last
        last = keeper
        last = null
    end for
    ends                                // => long 3
    held = keeper
    keeper = 5
    ends                                // => long 3
    held = null
    ends                                // => long 4
end subroutine

public subroutine test_steps_keep_the_type_as_long_as_it_has_room ()
    any small = 32767, large = 32767
    long i
    large = large + i
    small++
    large++
    small                               // => long 32768
    large                               // => long 32768
end subroutine

// As a sort does that exchanges an item with itself.
public subroutine test_dates_that_take_their_own_place ()
    any values[] = {Date("2024-01-31"), Time("10:20:30")}
    long i, same = 1
    held = Date("2024-02-29")
    for i = 1 to 3
        held = held
        values[same] = values[1]
        values[same + 1] = values[2]
    end for
    String(held, "yyyy-mm-dd")          // => 2024-02-29
    String(values[1], "yyyy-mm-dd")     // => 2024-01-31
    String(values[2], "hh:mm:ss")       // => 10:20:30
end subroutine

public subroutine test_a_list_is_no_number ()
    ended last[], none[]
    any list
    last[1] = create ended
    last[1].owner = this
    list = last
    ends = 0
    list++      // fails 29
    last = none
    list = 1
    ends        // => long 1
end subroutine
