global type areas from application
end type

global string told

event open
    form it
    Open(it)
end event
