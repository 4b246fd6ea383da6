global type tools from window
    title = "Tools"
    width = 1900, height = 1000
    menuname = "m_tools"
    long moves
end type

event tbnmoved
    moves++
    title = "Tools " + String(moves)
end event

event open
    PostEvent(this, "work")
end event

event work ()
    long i
    m_tools menus = menuobject
    for i = 1 to 50
        pane next
        case Mod(i, 4)
            when 0
                SetToolbar(1, true, toolbarleft)
            when 1
                SetToolbar(1, true, toolbarbottom)
            when 2
                SetToolbar(1, false)
            else
                SetToolbar(1, true, toolbartop)
        end case
        menus.file.save.enabled = Mod(i, 2) = 0
        menus.file.save.text = "Save " + String(i)
        if Open(next) = 1 then opened++
        Yield()
        Close(next)
    end for
    Close(this)
end event
