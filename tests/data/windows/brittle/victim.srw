global type victim from window
    title = "Victim"
    width = 1900, height = 1000
    menuname = "m_victim"
end type

public subroutine end_in (string what)
    m_victim menus = menuobject
    if not IsValid(menus) then return
    case task
        when what + "/window"
            Close(this)
        when what + "/program"
            halt close
        when what + "/menu"
            destroy menus
        when what + "/name"
            menuname = ""
        when what + "/items"
            destroy menus.file
        when what + "/item"
            destroy menus.file.save
        when what + "/button"
            menus.file.save.toolbaritemvisible = false
        when what + "/toolbars"
            toolbarvisible = false
    end case
end subroutine

event tbnmoved
    end_in("moving")
end event

type now from commandbutton within victim
    x = 1000, y = 600, width = 500
    text = "Now"
end type

event clicked
    parent.end_in("now")
end event
