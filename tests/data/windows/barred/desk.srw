// A frame that lays out its sheets' area itself, above a status bar.
global type desk from window
    title = "Desk"
    width = 2743, height = 1600
    windowtype = windowmdihelp
    menuname = "m_desk"
    long sizes
end type

event size
    sizes++
end event

type sheets from mdiclient within desk
end type

type bar from statusbar within desk
end type
