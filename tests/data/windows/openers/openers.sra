// Each window closes the one that has opened it, and ends with that.
global type openers from application
end type

global desk it
global long ended

event open
    Open(it)
end event

event close
    message.longparm = ended
end event
