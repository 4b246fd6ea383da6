global type heldgauge from application
end type

event open
    holder it
    Open(it)
end event
