global type toolbars from application
end type

event open
    tools it
    Open(it)
end event
