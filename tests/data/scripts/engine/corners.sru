// Operators, assignments and subscripts at the ends of their ranges.
global type corners from nonvisualobject
    date day
    datetime moment
    decimal{2} price
    int small
    any anything
    long table[2, 3], row[]
end type

public subroutine test_overflow ()
    double large = 1e308, largest = 1.7976931348623157e308, zero, third = 1 / 3
    real narrow = 3e38
    large + large > largest                             // => true
    largest + zero                                      // => error 25
    largest / 1                                         // => error 25
    large += large
    large > largest                                     // => true
    narrow += narrow                                    // fails 25
    (zero - 8) ^ third                                  // => error 27
    (zero - 8) ^ 3                                      // => double -512
    small = 32767
    small++
    small                                               // => integer -32768
end subroutine

public subroutine test_comparisons ()
    double infinite = 1e308, odd
    uint most = 65535
    blob none, nothing
    long a[] = {1, 2}, b[] = {1, 2}, c[] = {1}
    infinite += infinite
    odd = infinite - infinite
    odd = odd or odd < odd or odd >= odd                // => false
    odd <> odd and not (odd < 1) and not (odd >= 1)     // => true
    most > 1                                            // => true
    none = nothing                                      // => true
    Len(none)                                           // => long 0
    Blob("ab") = Blob("abc")                            // => false
    Time("10:00:00.1") = Time("10:00:00.9")             // => true
    DateTime(day, Time("10:00:00.1")) < DateTime(day, Time("10:00:00.9"))  // => true
    DateTime(day, Time("10:00:00.1")) = DateTime(day, Time("10:00:00.9"))  // => false
    a = b and a <> c                                    // => true
end subroutine

public subroutine test_any ()
    any yes = true, unknown, text = "5", five = 5, items
    boolean no_value
    long values[] = {1}
    no_value = null
    unknown = no_value
    items = values
    yes or unknown                                      // => null boolean
    text and yes                                        // => error 40
    text or yes                                         // => error 41
    not items                                           // => error 29
    text = five                                         // => error 40
    text + text                                         // => string 55
    five + 0.5e0                                        // => double 5.5
    -text                                               // => error 41
    anything = 1.5
    anything++
    anything                                            // => decimal 2.5
end subroutine

public subroutine keep (ref date d, ref datetime m, ref any a)
    d = Date("2026-12-24")
    m = DateTime(d, Time("18:30:00"))
    a = d
end subroutine

public subroutine test_assignments_keep_the_type_of_their_place ()
    corners other
    other = create corners
    keep(day, moment, anything)
    other.day = day
    other.moment = moment
    other.day                                           // => date 2026-12-24
    other.moment                                        // => datetime 2026-12-24 18:30:00
    anything                                            // => date 2026-12-24
    other.price = 1.25
    other.price *= 1.5
    other.price                                         // => decimal 1.88
    other.price = null
    other.price++
    other.price                                         // => null decimal
end subroutine

public subroutine touch (ref long item)
    item = 1
end subroutine

public subroutine test_subscripts ()
    long unknown, far = 2147483647, shifted[5 to 10], flat[], mine[]
    unknown = null
    table[2, 1] = 21
    table[1, 2] = 12
    flat = table
    flat[2] * 100 + flat[3]                             // => 2112
    table[3, 1]                                         // => error 3
    table[1, unknown]                                   // => error 8
    shifted[4]                                          // => error 3
    shifted[11] = 1                                     // fails 3
    LowerBound(shifted) * 100 + UpperBound(table, 2)    // => 503
    UpperBound(row, 2)                                  // => long -1
    LowerBound(table, unknown)                          // => null long
    row[0] = 1                                          // fails 3
    row[far] = 1                                        // fails 108
    mine[far] = 1                                       // fails 108
    touch(mine[far])                                    // fails 108
    touch(row[far])                                     // fails 108
    UpperBound(row) + UpperBound(mine)                  // => long 0
end subroutine
