global type failer from timing
    int ticks
end type

event timer
    int zero
    ticks++
    if ticks = 15 then halt
    zero = 1 / zero
end event
