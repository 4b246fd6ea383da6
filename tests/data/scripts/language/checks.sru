// What the runner itself understands.
global type checks from nonvisualobject
end type

public subroutine test_values ()
    long zero = 0, unknown = null
    date never = null
    2 + 3                                   // => long 5
    "a" + "b"                               // => ab
    " ä~r~n"                                // => " ä~r~n"
    1.50 + 1                                // => decimal 2.50
    unknown                                 // => null long
    never                                   // => null
    zero = 0                                // => true
    this                                    // => object
    1 / zero                                // => error 1
    zero = 1 / zero                         // fails 1
end subroutine
