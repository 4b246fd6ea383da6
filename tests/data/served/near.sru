// Calls an order (order.sru) in this program, which is as good as a direct call.
global type near from nonvisualobject
    oleobject order
end type

event constructor
    order = create oleobject
    order.newobject("Shop.Order")
end event

public subroutine test_overloads ()
    date day
    decimal price = 1.5
    order.which(1)                              // => string long
    order.which(price)                          // => string decimal
    order.which(1.5)                            // => string decimal
    order.which("a")                            // => string string
    order.which(Date("2026-12-28"))             // => string date
    order.which(day)                            // => string date
    order.which(order.make("Ada"))              // => string order
end subroutine

public subroutine test_null ()
    long one = 5, nothing
    string other
    SetNull(nothing)
    order.empty(one, other)                     // => long 1
    IsNull(one)                                 // => boolean true
    other                                       // => string changed
    order.customer = nothing
    IsNull(order.customer)                      // => boolean true
    order.total = nothing
    IsNull(order.total)                         // => boolean true
    IsNull(order.echo_long(nothing))            // => boolean true
end subroutine
