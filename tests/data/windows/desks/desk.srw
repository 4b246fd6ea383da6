global type desk from window
    title = "Desk"
    width = 3000, height = 2000
    windowtype = windowmdi
    menuname = "m_desk"
    note first
end type

event open
    frame = this
    OpenSheet(first, this)
end event
