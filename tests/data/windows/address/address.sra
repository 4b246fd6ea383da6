// The user types from paper without looking at the screen.
global type address from application
end type

event open
    form it
    Open(it)
end event
