// Numbers, booleans and chars cross to C and back.
global type numbers from nonvisualobject
    long field = 1, items[] = {1, 2}
    double measure = 0.5
end type

shared long common = 10

type prototypes
    function byte next_byte (byte value) library "nativetest.dll"
    subroutine step_byte (ref byte value) library "nativetest.dll"
    subroutine steps_byte (ref byte items[], long count) library "nativetest.dll"
    function int next_int (int value) library "nativetest.dll"
    subroutine step_int (ref int value) library "nativetest.dll"
    subroutine steps_int (ref int items[], long count) library "nativetest.dll"
    function uint next_uint (uint value) library "nativetest.dll"
    subroutine step_uint (ref uint value) library "nativetest.dll"
    subroutine steps_uint (ref uint items[], long count) library "nativetest.dll"
    function long next_long (long value) library "nativetest.dll"
    subroutine step_long (ref long value) library "nativetest.dll"
    subroutine steps_long (ref long items[], long count) library "nativetest.dll"
    function ulong next_ulong (ulong value) library "nativetest.dll"
    subroutine step_ulong (ref ulong value) library "nativetest.dll"
    subroutine steps_ulong (ref ulong items[], long count) library "nativetest.dll"
    function longlong next_longlong (longlong value) library "nativetest.dll"
    subroutine step_longlong (ref longlong value) library "nativetest.dll"
    subroutine steps_longlong (ref longlong items[], long count) library "nativetest.dll"
    function longptr next_longptr (longptr value) library "nativetest.dll" alias "next_longlong"
    subroutine step_longptr (ref longptr value) library "nativetest.dll" alias "step_longlong"
    subroutine steps_longptr (ref longptr items[], long count) library "nativetest.dll" alias "steps_longlong"
    function real next_real (real value) library "nativetest.dll"
    subroutine step_real (ref real value) library "nativetest.dll"
    subroutine steps_real (ref real items[], long count) library "nativetest.dll"
    function double next_double (double value) library "nativetest.dll"
    subroutine step_double (ref double value) library "nativetest.dll"
    subroutine steps_double (ref double items[], long count) library "nativetest.dll"
    function decimal next_decimal (decimal value) library "nativetest.dll" alias "next_double"
    subroutine step_decimal (ref decimal value) library "nativetest.dll"
    subroutine steps_decimal (ref decimal items[], long count) library "nativetest.dll" alias "steps_double"
    subroutine steps_in_copy (long items[], long count) library "nativetest.dll" alias "steps_long"
    subroutine steps_in_table (ref int items[2, 2], long count) library "nativetest.dll" alias "steps_int"
    function char next_char (char value) library "nativetest.dll" alias "next_uint"
    subroutine step_char (ref char value) library "nativetest.dll" alias "step_uint"
    function long int_as_word (int value) library "nativetest.dll" alias "same_word"
    function long char_as_word (char value) library "nativetest.dll" alias "same_word"
    function long boolean_as_word (boolean value) library "nativetest.dll" alias "same_word"
    function int word_as_int (long value) library "nativetest.dll" alias "same_word"
    function boolean word_as_boolean (long value) library "nativetest.dll" alias "same_word"
    subroutine put_boolean (ref boolean place, long word) library "nativetest.dll" alias "put_word"
    subroutine put_int (ref int place, long word) library "nativetest.dll" alias "put_word"
    function longptr address_of (ref long items[]) library "nativetest.dll" alias "same_address"
    function double weigh (int a, real b, longlong c, double d, byte e, real f, long g, double h, long i, double j,
        long k, double l, long m, double n, int o, real p, ulong q, real r) library "nativetest.dll"
    subroutine remember (ref long place) library "nativetest.dll"
    subroutine fill_remembered (long value) library "nativetest.dll"
    function long MixedCase () library "nativetest.dll"
    function double cbrt (double x) library "libm.so.6"
end prototypes

public subroutine test_by_value ()
    long unknown = null
    next_byte(254)                          // => byte 255
    next_int(-3)                            // => integer -2
    next_uint(65534)                        // => unsignedinteger 65535
    next_long(-2000000000)                  // => long -1999999999
    next_ulong(4000000000)                  // => unsignedlong 4000000001
    next_longlong(-9000000000000000002)     // => longlong -9000000000000000001
    next_longptr(9000000000000000002)       // => longptr 9000000000000000003
    next_real(0.25)                         // => real 1.25
    next_double(1e-10)                      // => double 1.0000000001
    next_decimal(0.25)                      // => decimal 1.25
    next_char("ä")                          // => character å
    next_long(unknown)                      // => long 1
    int_as_word(-1)                         // => -1
    char_as_word("Ａ")                      // => 65313
    boolean_as_word(true)                   // => 1
    word_as_int(98303)                      // => integer 32767
    word_as_boolean(-1) = true              // => true
    word_as_boolean(0)                      // => false
    weigh(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, -15, 16, 17, 18)  // => 1659
    mixedcase()                             // => 7
    cbrt(27)                                // => 3
    this.dynamic next_double(2)             // => double 3
end subroutine

public subroutine test_by_reference ()
    byte b = 255
    int i = -1
    uint u = 7
    long l = -1, unknown = null
    ulong ul = 4000000000
    longlong ll = 4294967295
    longptr p = 4294967295
    real r = 0.5
    double d = 0.5, no_double = null
    decimal{2} price = 1.25
    char c = "a"
    boolean is_set
    step_byte(b)
    step_int(i)
    step_uint(u)
    step_long(l)
    step_ulong(ul)
    step_longlong(ll)
    step_longptr(p)
    step_real(r)
    step_double(d)
    step_decimal(price)
    step_char(c)
    step_long(unknown)
    step_double(no_double)
    put_boolean(is_set, 2)
    b                                       // => byte 0
    i                                       // => integer 0
    u                                       // => unsignedinteger 8
    l                                       // => long 0
    ul                                      // => unsignedlong 4000000001
    ll                                      // => longlong 4294967296
    p                                       // => longptr 4294967296
    r                                       // => real 1.5
    d                                       // => double 1.5
    price                                   // => decimal 1.26
    c                                       // => character b
    unknown                                 // => long 1
    no_double                               // => double 1
    is_set = true                           // => true
    put_int(i, 65536)
    i = 0                                   // => true
end subroutine

private subroutine pass_on (ref long value)
    step_long(value)
end subroutine

public subroutine test_every_sort_of_variable ()
    long own[] = {5, 6}
    step_long(field)
    step_double(measure)
    step_long(common)
    step_long(items[2])
    step_long(own[2])
    pass_on(own[1])
    pass_on(field)
    field                                   // => 3
    measure                                 // => 1.5
    common                                  // => 11
    items[1] * 10 + items[2]                // => 13
    own[1] * 10 + own[2]                    // => 67
    remember(field)
    fill_remembered(99)
    field                                   // => 99
end subroutine

public subroutine test_arrays ()
    byte b[] = {1, 2}
    int i[] = {-5, -6}, table[2, 2]
    uint u[] = {1, 65534}
    long l[], none[]
    ulong ul[] = {1, 4000000000}
    longlong ll[] = {1, 4294967295}
    longptr p[] = {1, 4294967295}
    real r[] = {1, 0.5}
    double d[] = {1, 0.5}
    decimal exact[] = {0.25, 1.000000000000000000000000001}
    l[1000] = 7
    l[9] = null
    steps_byte(b, 2)
    steps_int(i, 2)
    steps_uint(u, 2)
    steps_long(l, 1000)
    steps_ulong(ul, 2)
    steps_longlong(ll, 2)
    steps_longptr(p, 2)
    steps_real(r, 2)
    steps_double(d, 2)
    steps_decimal(exact, 1)
    steps_in_table(table, 2)
    steps_in_copy(l, 1000)
    b[2]                                    // => 3
    i[2]                                    // => -5
    u[2]                                    // => 65535
    l[1] + l[9] + l[1000]                   // => 10
    ul[2]                                   // => 4000000001
    ll[2]                                   // => 4294967296
    p[2]                                    // => 4294967296
    r[2]                                    // => 1.5
    d[2]                                    // => 1.5
    exact[1]                                // => 1.25
    exact[2]                                // => 1.000000000000000000000000001
    table[2, 1] * 10 + table[1, 2]          // => 10
    address_of(none) <> 0                   // => true
    l = null
    address_of(l)                           // => 0
end subroutine
