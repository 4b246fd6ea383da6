global type tools from window
    title = "Tools"
    width = 1900, height = 1000
    menuname = "m_tools"
    long asked
end type

public subroutine note (string what)
    title = title + " " + what
end subroutine

event tbnmoved
    note("moved " + String(alignment))
end event

type corner from commandbutton within tools
    x = 0, y = 0, width = 500
    text = "Corner"
end type

event clicked
    move(x, y)
    note(String(x) + " " + String(y))
end event
