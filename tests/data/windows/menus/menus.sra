global type menus from application
end type

event open
    orders it
    Open(it)
end event
