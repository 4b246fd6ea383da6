// Scripts that lead somebody on while he types ahead.
global type ahead from application
end type

event open
    form it
    Open(it)
end event
