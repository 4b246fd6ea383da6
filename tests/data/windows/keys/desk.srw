global type desk from window
    title = "Desk"
    width = 2600, height = 2300
    windowtype = windowmdihelp
    menuname = "m_desk"
end type

event open
    form first, second
    OpenSheet(second, this, 0, arrangelayer)
    OpenSheet(first, this, 0, arrangelayer)
end event

event size
    sheets.move(this.workspacex(), this.workspacey() + ribbon.height + 120)
    sheets.resize(this.workspacewidth(), this.workspaceheight() - ribbon.height - 120)
end event

type ribbon from bar within desk
end type

type search from commandbutton within desk
    x = 40, y = 520, width = 400, height = 100
    text = "&Search"
end type

event clicked
    parent.title += " search"
end event

type sheets from mdiclient within desk
end type
