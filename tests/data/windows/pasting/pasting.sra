global type pasting from application
end type

event open
    form it
    Open(it)
end event
