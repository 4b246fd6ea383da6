global type first from application
end type

event open
    form it
    Open(it)
end event

event close
    message.longparm = 7
end event
