global type many from application
end type

event open
    opener it
    Open(it)
end event
