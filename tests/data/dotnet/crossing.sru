// Values of every type go to .NET and come back, alone, in arrays and by reference.
global type crossing from nonvisualobject
    dotnetassembly library
    dotnetobject sample
end type

event constructor
    library = create dotnetassembly
    sample = create dotnetobject
    library.@LOAD@("@FILE@")                    // => integer 1
    library.createinstance("Sample", sample)    // => integer 1
end event

public subroutine test_values ()
    int small = -5
    uint half = 50000
    long number = -70000
    ulong large = 4000000000
    longlong far = -9000000000
    longptr place = 4096
    byte tiny = 200
    real part = 1.5
    double more = 2.25
    decimal exact = -12345678901234567890.125
    char letter = "€"
    blob bytes = ToAnsi("abc")
    datetime moment = DateTime("2026-12-26 10:11:12.345678")
    sample.echo(small)                          // => integer -5
    sample.echo(half)                           // => unsignedinteger 50000
    sample.echo(number)                         // => long -70000
    sample.echo(large)                          // => unsignedlong 4000000000
    sample.echo(far)                            // => longlong -9000000000
    sample.echo(place)                          // => longptr 4096
    sample.echo(tiny)                           // => byte 200
    sample.echo(part)                           // => real 1.5
    sample.echo(more)                           // => double 2.25
    sample.echo(exact)                          // => decimal -12345678901234567890.125
    sample.echo("größer 😀")                    // => string größer 😀
    sample.echo("")                             // => ""
    sample.echo(true)                           // => boolean true
    sample.echo(letter)                         // => character €
    sample.echo(bytes)                          // => blob abc
    sample.echo(Date("2020-04-08"))             // => datetime 2020-04-08 00:00:00
    sample.echo(Time("13:05:09"))               // => datetime 1900-01-01 13:05:09
    sample.echo(moment) = moment                // => boolean true
    sample.echo(encodingutf8)                   // => integer 2
end subroutine

// What .NET gives is an oleobject, and loses no digits either.
public subroutine test_decimals_of_given_objects ()
    decimal exact = 12345678901234567890.12, changed = 0.1234567890123456789
    oleobject given
    given = sample.pay(exact)
    given.amount                                // => decimal 12345678901234567890.12
    given.doubled()                             // => decimal 24691357802469135780.24
    given = sample.echo(sample)
    given.echo(exact)                           // => decimal 12345678901234567890.12
    given.advance(changed)
    changed                                     // => decimal 1.1234567890123456789
end subroutine

public subroutine test_null ()
    long number = null
    string text = null
    long none[] = null
    any result
    sample.maybe(number)                        // => null long
    sample.classof(text)                        // => string null
    sample.classof(none)                        // => string null
    sample.pick(text)                           // => string string
    IsNull(sample.nowords())                    // => boolean true
    sample.name = text
    sample.name                                 // => null string
end subroutine

public subroutine test_arrays ()
    long row[] = {1, 2, 3}, grid[2, 3], i, j, back[2, 3], none[]
    string words[5 to 6] = {"five", "six"}, some[]
    char letters[] = {"€", "b"}
    byte bytes[] = {65, 66}
    datetime moments[1]
    any result, mixed[]
    for i = 1 to 2
        for j = 1 to 3
            grid[i, j] = i * 10 + j
        end for
    end for
    sample.classof(row)                         // => string Int32[]
    sample.sum(row)                             // => longlong 6
    sample.classof(grid)                        // => string Int32[,]
    sample.itemof(grid, 1, 2)                   // => long 23
    sample.itemof(grid, 0, 1)                   // => long 12
    result = sample.echo(grid)
    back = result
    back[2, 3]                                  // => long 23
    back[1, 2]                                  // => long 12
    result = sample.echo(words)
    some = result
    UpperBound(some)                            // => long 2
    some[2]                                     // => string six
    result = sample.echo(letters)
    letters = result
    letters[1]                                  // => character €
    sample.echo(bytes)                          // => blob AB
    result = sample.echo(none)
    row = result
    UpperBound(row)                             // => long 0
    row = {1, null, 3}
    result = sample.echo(row)
    row = result
    row[3]                                      // => long 3
    mixed = {1, "two", null, 2.5}
    sample.classof(mixed)                       // => string Object[]
    result = sample.mixed()
    mixed = result
    mixed[2]                                    // => string a
    IsNull(mixed[3])                            // => boolean true
end subroutine

public subroutine test_references ()
    int small = 5
    uint half = 5
    long number = 5
    ulong large = 5
    longlong far = 5
    longptr place = 5
    byte tiny = 5
    real part = 1.5
    double more = 2.25
    decimal exact = 0.1234567890123456789
    string text = "text"
    char letter = "a"
    boolean truth = true
    blob bytes = ToAnsi("abc")
    date day = Date("2026-12-31")
    time hour = Time("10:11:12")
    datetime moment = DateTime("2026-12-26 10:11:12.345678"), later = DateTime("2026-12-27 10:11:12.345678")
    datetime last = DateTime("9999-12-30 23:59:59.999999"), end_of_time = DateTime("9999-12-31 23:59:59.999999")
    any anything = "any"
    sample.advance(last)
    last = end_of_time                          // => boolean true
    sample.advance(small)
    sample.advance(half)
    sample.advance(number)
    sample.advance(large)
    sample.advance(far)
    sample.advance(place)
    sample.advance(tiny)
    sample.advance(part)
    sample.advance(more)
    sample.advance(exact)
    sample.advance(text)
    sample.advance(letter)
    sample.advance(truth)
    sample.advance(bytes)
    sample.advance(day)
    sample.advance(hour)
    sample.advance(moment)
    sample.advance(anything)
    small                                       // => integer 6
    half                                        // => unsignedinteger 6
    number                                      // => long 6
    large                                       // => unsignedlong 6
    far                                         // => longlong 6
    place                                       // => longptr 6
    tiny                                        // => byte 6
    part                                        // => real 2.5
    more                                        // => double 3.25
    exact                                       // => decimal 1.1234567890123456789
    text                                        // => string text!
    letter                                      // => character b
    truth                                       // => boolean false
    bytes = Blob("BC", encodingansi)            // => boolean false
    Len(bytes)                                  // => long 3
    day                                         // => date 2027-01-01
    hour                                        // => time 10:11:12
    moment = later                              // => boolean true
    anything                                    // => string any!
    sample.clear(number)
    number                                      // => null long
    sample.classof(number)                      // => string null
end subroutine

public subroutine test_arrays_by_reference ()
    long row[] = {1, 2, 3, 4}, fixed[5], grid[2, 3]
    string words[] = {"a", null}
    int number = 21
    string text = null
    datetime moments[]
    moments[1] = DateTime("2026-12-26 10:11:12")
    sample.advance(row)
    row[1]                                      // => long 4
    UpperBound(row)                             // => long 4
    fixed = {1, 2, 3, 4, 5}
    sample.advance(fixed)
    fixed[5]                                    // => long 1
    grid[1, 1] = 7
    sample.advance(grid)
    grid[2, 3]                                  // => long 7
    sample.advance(words)
    words[1]                                    // => null string
    words[2]                                    // => string a
    sample.change(number, text, moments)
    number                                      // => integer 42
    text                                        // => string changed
    moments[1]                                  // => datetime 2026-12-27 10:11:12
    moments[1] = DateTime("9999-12-30 23:59:59.999999")
    sample.change(number, text, moments)
    moments[1]                                  // => datetime 9999-12-31 23:59:59
    fixed[5] = 50
    sample.resize(fixed, 3)
    fixed[3] * 100 + fixed[5]                   // => long 350
    sample.resize(fixed, 9)
    fixed[5]                                    // => long 5
    sample.resize(row, -1)
    IsNull(row)                                 // => boolean true
    sample.both(number, number)
    number                                      // => integer 2
end subroutine

public subroutine test_values_without_place ()
    long cube[2, 2, 2]
    int small = 30000
    string text
    datetime moments[]
    sample.echo(cube)                           // => error 33
    sample.echo(this)                           // => error 33
    moments[1] = DateTime("2026-12-26 10:11:12")
    sample.change(small, text, moments)         // => error 33
    small                                       // => integer 30000
end subroutine
