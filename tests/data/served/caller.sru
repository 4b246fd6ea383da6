// Calls an order (order.sru) in this program or over the bus, which makes no difference.
global type caller from nonvisualobject
    oleobject order
    string customer = "caller"
end type

event constructor
    order = create oleobject
    order.@CONNECT@
end event

public subroutine test_values ()
    string texts[]
    decimal prices[]
    char letter = "x"
    order.echo_byte(200)                        // => byte 200
    order.echo_boolean(true)                    // => boolean true
    order.echo_int(-3)                          // => integer -3
    order.echo_uint(65535)                      // => unsignedinteger 65535
    order.echo_long(-70000)                     // => long -70000
    order.echo_ulong(4000000000)                // => unsignedlong 4000000000
    order.echo_longlong(5000000000)             // => longlong 5000000000
    order.echo_real(1.5)                        // => real 1.5
    order.echo_double(1.25)                     // => double 1.25
    order.echo_decimal(12.25)                   // => decimal 12.25
    order.echo_char("x")                        // => string x
    order.echo_char("") = ""                    // => boolean true
    order.echo_string("Grüße €")                // => string Grüße €
    order.echo_date(Date("2026-12-28"))         // => date 2026-12-28
    order.echo_datetime(DateTime("2026-12-28 07:36:00"))                // => datetime 2026-12-28 07:36:00
    order.echo_blob(Blob("bytes", encodingutf8)) = Blob("bytes", encodingutf8)  // => boolean true
    order.echo_any("some")                      // => string some
    order.echo_any(70000)                       // => long 70000
    order.echo_any(letter)                      // => string x
    texts = order.echo_strings({"a", "b"})
    texts[2]                                    // => b
    prices = order.echo_decimals({1.5, 12.25})
    prices[2]                                   // => 12.25
    IsNull(order.nothing())                     // => boolean true
    IsNull(order.note)                          // => boolean true
    order.host()                                // => OVActXSvr
end subroutine

// What has no value fits its variable, too.
public subroutine test_nulls ()
    long count = 5
    date day = Today(), days[]
    count = order.nothing()
    IsNull(count)                               // => boolean true
    day = order.no_day()
    IsNull(day)                                 // => boolean true
    days = order.some_days()
    days[1]                                     // => 2026-12-28
    IsNull(days[2])                             // => boolean true
end subroutine

public subroutine test_references ()
    string left
    long length
    order.split("tea", left, length)            // => long 4
    left + String(length)                       // => t3
end subroutine

public subroutine test_overloads ()
    order.price(5)                              // => string long
    order.price("tea", 5)                       // => string both
end subroutine

// Arrays with bounds are given whole.
public subroutine test_bounds ()
    order.sum({1, 2, 3})                        // => long 6
    order.sum({1, 2})                           // => error 35
    order.sum({1, 2, 3, 4})                     // => error 35
end subroutine

public subroutine test_lists ()
    order.amounts = {1, 2}
    order.amounts[4] = 7
    order.amounts[4]                            // => long 7
    order.amounts[4] = 1.9                      // fails 37
    order.amounts = {1, 1.9}                    // fails 37
    order.table[3, 1] = 1                       // fails 39
end subroutine

// No code point of a text keeps the answer back.
public subroutine test_odd_letters ()
    Left(order.odd(65534), 4)                   // => odd 
    Left(order.odd(64976), 4)                   // => odd 
    try
        order.fail_oddly(65535)
    catch (oleruntimeerror told)
        Pos(told.description, "odd") > 0        // => boolean true
    end try
end subroutine

// Over the bus its path is that of the class.
public subroutine test_itself ()
    oleobject again
    again = order.echo_object(order)
    again.customer = "Eve"
    order.customer                              // => string Eve
end subroutine

public subroutine test_variables ()
    long amounts[], before
    order.customer = "Ada"
    order.customer                              // => string Ada
    order.total = 3.75
    order.total                                 // => decimal 3.75
    order.amounts = {1, 2, 3}
    amounts = order.amounts
    amounts[3]                                  // => long 3
    order.most                                  // => long 99
    before = order.number
    order.count(2)
    order.number - before                       // => long 2
end subroutine

// What the class keeps to itself.
public subroutine test_limits ()
    order.secret                                // => error 36
    order.hidden()                              // => error 32
    order.number = 1                            // fails 39
    order.most = 1                              // fails 39
    order.add("one", 2)                         // => error @MISFIT@
    order.echo_byte(300)                        // => error @MISFIT@
end subroutine

public subroutine test_objects ()
    oleobject made, kept
    made = order.make("Grace")
    made.customer                               // => string Grace
    order.next = made
    kept = order.next
    kept.customer = "Mary"
    made.customer                               // => string Mary
    kept = order.echo_object(made)
    kept.customer                               // => string Mary
end subroutine

// A caller is called while he waits.
public subroutine test_callbacks ()
    order.ask(this)                             // => string caller
end subroutine

public subroutine test_errors ()
    try
        order.fail(0)
    catch (oleruntimeerror told)
        told.source                             // => org.orvant.Error.dividebyzeroerror
        Pos(told.description, "Divide by zero") > 0                     // => boolean true
    end try
    order.fail(5)                               // => long 2
end subroutine
