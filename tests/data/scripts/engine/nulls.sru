// Nulls that have no type, and results that are missing.
type mood from enumeration
    calm, angry
end type

global type nulls from nonvisualobject
end type

public subroutine test_a_null_any_turns_into_every_type ()
    any held = null, unset
    long whole = held
    decimal exact = held
    double floating = held
    string text = held
    char letter = held
    boolean truth = held
    date day = held
    blob bytes = held
    mood feeling = held
    nulls other = held
    long numbers[] = held
    whole                       // => null long
    IsNull(exact) and IsNull(floating) and IsNull(text) and IsNull(letter)      // => true
    IsNull(truth) and IsNull(day) and IsNull(bytes) and IsNull(feeling)         // => true
    IsNull(other) and IsNull(numbers)                                           // => true
    next_of(null)               // => null long
    whole = unset               // fails 91
end subroutine

public function long next_of (any given)
    return given + 1
end function

public subroutine test_computing_with_a_null_any ()
    any held = null
    boolean truth = true
    IsNull(held + 1) and IsNull(2 * held) and IsNull(-held) and IsNull(held / held)  // => true
    IsNull("a" + held) and IsNull(held + "a")                                        // => true
    IsNull(Abs(held)) and IsNull(Max(1, held))                                      // => true
    IsNull(held and truth) and IsNull(not held) and IsNull(held or false)            // => true
    held = 1                    // => null boolean
    "a" < held                  // => null boolean
    held = this                 // => null boolean
    if held then truth = false
    truth                       // => true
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
