// A timer for tea, with a window: ./run examples/teatimer
global type teatimer from application
end type

event open
    kitchen it
    Open(it)
end event

event close
    message.longparm = 0
end event
