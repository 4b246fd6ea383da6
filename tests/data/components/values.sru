// Values on the bus that have more than one way: null, arrays of any shape, variables of any type.
global type values from nonvisualobject
    oleobject service
end type

event constructor
    service = create oleobject
    service.newobject("org.test.Service")
end event

public subroutine test_null ()
    string nothing
    SetNull(nothing)
    service.echo_s(nothing)                     // => ""
    service.echo_i(nothing)                     // => error 33
end subroutine

public subroutine test_numbers_in_variants ()
    real half = 0.5
    longlong far = 9007199254740993
    service.echo_v(half)                        // => double 0.5
    service.echo_t(far)                         // => longlong 9007199254740993
    service.echo_t(18446744073709551615.0)      // => decimal 18446744073709551615
    service.echo_s(1.5)                         // => string 1.5
    service.echo_i(2.5)                         // => error 33
end subroutine

public subroutine test_arrays ()
    long box[2, 3, 2], i
    string words[]
    any result
    blob large
    words = {"a", "", "c"}
    result = service.echo_as(words)
    words = result
    UpperBound(words)                           // => long 3
    words[3]                                    // => string c
    for i = 1 to 12
        box[Mod(i - 1, 2) + 1, Mod(Int((i - 1) / 2), 3) + 1, Int((i - 1) / 6) + 1] = i
    end for
    result = service.echo_aaai(box)
    box = result
    box[2, 3, 1]                                // => long 6
    box[1, 2, 2]                                // => long 9
    large = Blob(Space(500000))
    result = service.echo_ay(large)
    result = large                              // => boolean true
end subroutine

public subroutine test_results_by_reference ()
    long number = 7
    double part
    any anything
    service.several("more", number, anything, part)     // => long 8
    anything                                    // => string more!
    number                                      // => long 7
end subroutine
