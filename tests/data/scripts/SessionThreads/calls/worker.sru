global type worker from nonvisualobject
    long count
    string text = "first"
    decimal{2} price
    double ratio
    blob data
    tracestatus shade
    long numbers[]
    string names[]
    point places[]
    listener hearers[]
    any anything
    point place
    listener kept
    mood humour
    event poked (long amount)
    event unscripted ()
end type

type color from enumeration
    red, green
    blue = 10
end type

type secret from structure
    long code
end type

public function mood swap_mood (ref mood variable, mood value)
    mood old = variable
    variable = value
    return old
end function

// Each gives what the variable had, and leaves the new value in it. The caller is called back in between.
public function int swap_int (ref int variable, int value)
    int old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function uint swap_uint (ref uint variable, uint value)
    uint old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function byte swap_byte (ref byte variable, byte value)
    byte old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function long swap_long (ref long variable, long value)
    long old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function ulong swap_ulong (ref ulong variable, ulong value)
    ulong old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function longptr swap_longptr (ref longptr variable, longptr value)
    longptr old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function longlong counted ()
    count++
    return count
end function

public function longlong swap_longlong (ref longlong variable, longlong value)
    longlong old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function real swap_real (ref real variable, real value)
    real old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function double swap_double (ref double variable, double value)
    double old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function decimal swap_decimal (ref decimal variable, decimal value)
    decimal old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function boolean swap_boolean (ref boolean variable, boolean value)
    boolean old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function char swap_char (ref char variable, char value)
    char old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function string swap_string (ref string variable, string value)
    string old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function blob swap_blob (ref blob variable, blob value)
    blob old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function date swap_date (ref date variable, date value)
    date old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function time swap_time (ref time variable, time value)
    time old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function datetime swap_datetime (ref datetime variable, datetime value)
    datetime old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function tracestatus swap_status (ref tracestatus variable, tracestatus value)
    tracestatus old = variable
    kept.hear(".")
    variable = value
    return old
end function

public function any swap_any (ref any variable, any value)
    any old = variable
    variable = value
    return old
end function

public function point swap_point (ref point variable, point value)
    point old = variable
    variable = value
    return old
end function

public function listener swap_listener (ref listener variable, listener value)
    listener old = variable
    variable = value
    return old
end function

public subroutine swap_anys (ref any variable[], any value[])
    variable = value
end subroutine

public subroutine swap_points (ref point variable[], point value[])
    variable = value
    variable[UpperBound(value) + 1].label = "more"
end subroutine

public subroutine tell_all (ref listener all[])
    all[1].hear("1")
    all[2].hear("2")
    all[3] = create loud_listener
end subroutine

public function long corner (ref long table[0 to 2, 2])
    table[0, 1] = 5
    return table[2, 2]
end function

public function string both (ref string variable)
    return variable + variable
end function

public function any own_secret ()
    secret made
    made.code = 42
    return made
end function

public function long read_secret (any given)
    secret taken = given
    return taken.code
end function

public function color last_color (color first, ref color all[])
    all[2] = first
    return blue
end function

// Types that only this entry knows.
public function boolean shows_colors (worker other)
    color all[]
    return other.last_color(green, all) = blue and all[2] = green
end function

public function long countdown (listener other, long n)
    return other.countdown(n)
end function

public function boolean is_me (worker other)
    return other = this
end function

public function listener make_listener ()
    return create listener
end function

public subroutine pass_on (worker next_one, listener other)
    next_one.kept = other
end subroutine

public subroutine divide (ref long number, ref string words, long divisor)
    words = "changed"
    number = 1
    number = number / divisor
end subroutine

public subroutine refuse (ref string words)
    problem made = create problem
    words = "changed"
    made.reason = "no"
    made.place.x = 3
    throw made
end subroutine

public subroutine throw_transaction ()
    throw create transaction
end subroutine

public function long relayed ()
    kept.fail()
    return 1
end function

public function long[] relayed_list ()
    long list[]
    kept.fail()
    return list
end function

public subroutine relay_failure ()
    kept.fail()
end subroutine

public subroutine add (long amount)
    count += amount
    count = count / amount * amount
end subroutine

public subroutine renew (ref long item, calls caller)
    caller.replace_items()
    item = 9
end subroutine

public subroutine tell_later (listener other)
    other.post hear("later")
end subroutine

private subroutine hidden ()
end subroutine

event poked
    count += amount
end event
