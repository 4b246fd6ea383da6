// Writes down in its title what its menu does.
global type orders from window
    title = "Orders"
    width = 1900, height = 1000
    menuname = "m_orders"
end type

public subroutine note (string what)
    title = title + " " + what
end subroutine

type target from commandbutton within orders
    x = 300, y = 300, width = 500
    text = "Target"
end type

event clicked
    m_orders menus = parent.menuobject
    note("result " + String(menus.edit.PopMenu(parent.PointerX(), parent.PointerY())))
end event

type changes from commandbutton within orders
    x = 300, y = 500, width = 500
    text = "Changes"
end type

// Every way to change an item that is shown, and what the functions give.
event clicked
    m_orders menus = parent.menuobject
    string text
    if menus.edit.copy.Check() <> 1 or not menus.edit.copy.checked then note("Check")
    if menus.edit.Check() <> -1 or menus.edit.checked then note("Check of a menu")
    menus.edit.checked = true
    if menus.edit.checked then note("checked menu")
    menus.edit.paste.visible = false
    if menus.edit.paste.Check() <> -1 or menus.edit.paste.checked then note("Check of a hidden one")
    menus.edit.paste.visible = true
    if menus.edit.copy.UnCheck() <> 1 or menus.edit.copy.checked then note("UnCheck")
    if menus.file.save.Disable() <> 1 or menus.file.save.enabled then note("Disable")
    if menus.file.save.Enable() <> 1 or not menus.file.save.enabled then note("Enable")
    menu other
    other = create menu
    if other.Enable() <> -1 or other.Check() <> -1 then note("another")
    menus.edit.copy.default = true
    menus.edit.paste.default = true
    if menus.edit.copy.default then note("default")
    menus.edit.copy.text = "Copy &all"
    menus.edit.copy.checked = true
    menus.edit.paste.enabled = false
    menus.file.quit.visible = true
    menus.file.save.visible = false
end event
