global type pictures from application
end type

event open
    form it
    Open(it)
end event

event close
    message.longparm = 0
end event
