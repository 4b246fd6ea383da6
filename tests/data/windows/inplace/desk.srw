global type desk from window
    title = "Desk"
    width = 3200, height = 2200
    windowtype = @TYPE@
    menuname = "m_work"
end type

event open
    form first, second
    OpenSheet(first, this, 0, arrangelayer)
    OpenSheet(second, this, 0, arrangelayer)
    second.title = "Second"
end event
