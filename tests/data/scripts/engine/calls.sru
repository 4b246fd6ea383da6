// Routines that translated code opens itself: what they own, what they borrow, and when that ends.
global type calls from nonvisualobject
    string text
    string list[]
    part kept
end type

shared string log

public function part make (string name)
    part made
    made = create part
    made.name = name
    return made
end function

public function string name_of (part given)
    return given.name
end function

public function string replace_parameter (part given)
    given = make("inner")
    return given.name
end function

public function string rename (readonly string former)
    text = "a text that is much longer than the one before"
    return former
end function

public function string clear_text ()
    text = "new"
    return "+"
end function

public function long clear_list ()
    string none[]
    list = none
    return 1
end function

public function decimal{2} half (decimal{1} amount)
    decimal{3} result
    result = amount / 2
    return result
end function

public function double largest ()
    return 1.7976931348623157e308
end function

public function real largest_real ()
    real r = 3.4028234663852886e38
    return r
end function

public function long fresh ()
    string s, names[]
    decimal d
    date day
    any a
    s += "x"
    names[UpperBound(names) + 1] = s
    d += 1
    return Len(s) + UpperBound(names) + d + Year(day)
end function

public function long sum (long values[])
    values[1] += 100
    return values[1] + values[2]
end function

public function long[] pair ()
    return {1, 2}
end function

public function long fail_with (string s, part p)
    part other
    long zero
    other = make("local")
    return Len(s) / zero
end function

public function string grow (ref string s)
    s += "r"
    return "g"
end function

public subroutine test_objects ()
    long i
    for i = 1 to 3
        log = ""
        name_of(make("a"))                      // => a
        log                                     // => a;
        replace_parameter(make("b"))            // => inner
        replace_parameter(null)                 // => inner
        log                                     // => a;b;inner;inner;
        log = ""
        make("c").shout(name_of(make("d")))     // => cd
        log                                     // => d;c;
        log = ""
        kept = make("e")
        kept.leave(this)                        // => e
        log                                     // => left;e;
        log = ""
        fail_with("s" + text, make("f"))        // => error 1
        log                                     // => f;local;
    end for
end subroutine

public subroutine test_what_callers_have_read_stays ()
    long i
    string s
    for i = 1 to 3
        text = "old"
        rename(text)                            // => old
        text = "old"
        text + clear_text() + text              // => old+new
        list = {"first"}
        list[1] + String(clear_list())          // => first1
        s = "s"
        s = s + grow(s) + s
        s                                       // => sgsr
        s = s + String(1) + s + String(2)
        s                                       // => sgsr1sgsr2
    end for
end subroutine

public subroutine test_values ()
    long i, values[] = {1, 2}
    for i = 1 to 3
        half(2.46)                              // => 1.25
        IsNull(half(null))                      // => true
        largest() > 0                           // => true
        largest_real() > 0                      // => true
        fresh()                                 // => 1903
        sum(values) + sum(pair()) + values[1]   // => 207
        pair()[2]                               // => 2
    end for
end subroutine

public function long length_at_last (ref string s)
    long length = 5
    try
        destroy kept
    finally
        length = 1 + Len(s) + sum(pair()) + Len(name_of(kept))
        log = "went on"
    end try
    return length
end function

public subroutine test_finally_goes_on_without_what_has_failed ()
    kept = make("gone")
    length_at_last(kept.name)                   // => error 2
    log                                         // => went on
end subroutine

public function decimal{2} missing_price ()
    if log = "" then throw create runtimeerror
    return 1
end function

public function string price_at_last ()
    string told
    try
        try
        finally
            told = "costs " + String(this.missing_price(), "0.00;0.00;0;nothing")
        end try
    catch (runtimeerror problem)
    end try
    return told
end function

public subroutine test_a_number_that_has_failed_is_null ()
    long i
    log = ""
    for i = 1 to 3
        price_at_last()                         // => costs nothing
    end for
end subroutine

public subroutine test_temporary_objects_keep_their_fields ()
    make("a").name + make("b").name + make("c").name  // => abc
end subroutine

// The exact loop collects garbage before each new object.
public subroutine test_exceptions_outlast_finally_blocks ()
    long i
    for i = 1 to 3
        log = ""
        try
            try
                log += name_of(make("operand")) + throw_from(2, "text", make("argument"))
            finally
                make("inner")
            end try
        catch (part caught)
            log += caught.name + "!"
            caught = null
        end try
        log                                     // => operand;argument;inner;thrown!thrown;
    end for
end subroutine

public function string throw_from (long depth, string s, part p) throws part
    string own = "own"
    if depth = 0 then throw make("thrown")
    return own + throw_from(depth - 1, s + own, p)
end function

// A copy of the text in each round would take minutes.
public subroutine test_appending_takes_linear_time ()
    long i
    string s, t
    text = ""
    for i = 1 to 100000
        s = s + Space(20) + "."
        text += Space(20)
        text += "."
        grow(t)
    end for
    Len(s) + Len(text) + Len(t)                 // => 4300000
end subroutine

public function long deep (string s, part p)
    return deep(s, p) + 1
end function

public subroutine test_endless_recursion ()
    log = ""
    deep("text", make("deep"))                  // => error 108
    log                                         // => deep;
end subroutine

type part from nonvisualobject
    string name
end type

on part.destroy
    log += name + ";"
end on

public function string shout (string more)
    return name + more
end function

// Takes away the last place that holds it.
public function string leave (calls owner)
    owner.kept = null
    log += "left;"
    return name
end function
