// What is to be bought. The menu says everything that can be done, m_list.srm.
global type list_window from window
    title = "Shopping list"
    width = 1300, height = 1100
    menuname = "m_list"
end type

event size
    things.resize(newwidth - 80, newheight - 184)  // the toolbar takes 104 of them
end event

public subroutine add (string what)
    things.SelectItem(things.AddItem(what))
    show_count()
end subroutine

public subroutine show_count ()
    title = "Shopping list: " + String(things.TotalItems()) + " to buy"
end subroutine

type things from listbox within list_window
    x = 40, y = 40, width = 1180, height = 840
end type

event rbuttondown
    m_list menus = parent.menuobject
    menus.list.PopMenu(x + xpos, y + ypos)
end event
