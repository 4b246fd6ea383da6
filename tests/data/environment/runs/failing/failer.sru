global type failer from timing
end type

event timer
    long zero = 0
    zero = 1 / zero
end event
