global type tools from window
    title = "Tools"
    width = 1900, height = 1000
    menuname = "m_tools"
    boolean closes                           // when its menu is asked what holds for a button
end type

public subroutine note (string what)
    title = title + " " + what
end subroutine

// Where a script has put the toolbars, and where they say that they are.
public subroutine tell_places ()
    boolean seen
    toolbaralignment side
    string name
    int row, offset, x, y, width, height
    if GetToolbar(1, seen, side, name) <> 1 then note("none")
    note(String(seen) + " " + name)
    if GetToolbar(3, seen) <> -1 or SetToolbar(17, true) <> -1 then note("too many")
    SetToolbar(1, true, toolbarleft, "Mine")
    GetToolbar(1, seen, side, name)
    if side <> toolbarleft or name <> "Mine" or toolbaralignment <> toolbarleft then note("left")
    SetToolbar(1, true, toolbartop)
    SetToolbarFixedPos(1, 2, 41, false)
    GetToolbarFixedPos(1, row, offset)
    note(String(row) + " " + String(offset))
    SetToolbar(2, false)
    GetToolbar(2, seen)
    note(String(seen))
    SetToolbarFloatPos(1, 457, 400, 914, 200)
    GetToolbarFloatPos(1, x, y, width, height)
    note(String(x) + " " + String(y) + " " + String(width) + " " + String(height))
    SetToolbarFixedPos(1, 1, 5000, false)    // from a wider window
    GetToolbarFixedPos(1, row, offset)
    note(String(row) + " " + String(offset))
end subroutine

// The event, the functions and the fields must tell the same place.
event tbnmoved
    boolean seen
    toolbaralignment side
    string name
    int x, y, width, height
    note("moved " + String(alignment))
    GetToolbar(1, seen, side, name)
    GetToolbarFloatPos(1, x, y, width, height)
    if side <> toolbaralignment or seen <> toolbarvisible then note("elsewhere")
    if x <> toolbarx or y <> toolbary or width <> toolbarwidth or height <> toolbarheight then note("other size")
end event

type corner from commandbutton within tools
    x = 0, y = 0, width = 500
    text = "Corner"
end type

event clicked
    move(x, y)
    note(String(x) + " " + String(y))
end event

type other from commandbutton within tools
    x = 600, y = 200, width = 500
    text = "Other"
end type

event clicked
    m_other next
    note("menu " + String(parent.ChangeMenu(next)))
end event

type places from commandbutton within tools
    x = 600, width = 500
    text = "Places"
end type

event clicked
    tell_places()
end event

type fragile from commandbutton within tools
    x = 1200, width = 500
    text = "Fragile"
end type

event clicked
    closes = true
end event
