// Somebody types from paper.
global type address from application
end type

event open
    form it
    Open(it)
end event
