global type dragging from application
end type

event open
    board it
    Open(it)
end event
