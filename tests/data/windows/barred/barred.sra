global type barred from application
end type

event open
    desk it
    Open(it)
end event
