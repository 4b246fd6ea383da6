global type choices from application
    long code
end type

event open
    order it
    OpenWithParm(it, 41)
    code = message.doubleparm
end event

event close
    message.longparm = code
end event
