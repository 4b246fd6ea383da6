global type themes from application
end type

event open
    form it
    more other
    Open(other)
    Open(it)
end event
