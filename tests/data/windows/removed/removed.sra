// Lines of a form that somebody removes by a button in them.
global type removed from application
end type

event open
    form it
    Open(it)
end event
