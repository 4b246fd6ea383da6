// Nulls that have no type, and results that are missing.
global type nulls from nonvisualobject
end type

public subroutine test_only_a_null_with_a_type_is_computed_with ()
    long whole = null
    any typed = whole, bare = null
    typed + 1                   // => null long
    IsNull(bare)                // => true
    whole = bare                // fails 91
    bare + 1                    // => error 40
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

public subroutine nothing ()
end subroutine

public subroutine test_a_subroutine_gives_no_value ()
    any held = this.dynamic nothing(), copy = held
    long number
    number = copy               // fails 63
end subroutine
