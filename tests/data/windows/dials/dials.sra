// Shows windows that an extension makes.
global type dials from application
end type

event open
    form it
    Open(it)
end event
