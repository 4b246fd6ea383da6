// Whatever people do in a program, and whatever its scripts do then.
global type hands from application
end type

event open
    desk it
    Open(it)
end event
