global type form from window
    title = "Towns"
    width = 3000, height = 1400
    menuname = "m_towns"
    long townhandle, counthandle
    string log
    boolean closes
end type

public subroutine note (string what)
    log += what + " "
    told.text = log
end subroutine

public function string town ()
    ribboncomboboxitem item
    bar.getcombobox(townhandle, item)
    return item.text
end function

event keydown
    if key = keyf5 then note("F5:" + town())
end event

event closequery
    note("closing:" + town())
    if not closes then
        closes = true
        return 1
    end if
end event

type bar from ribbonbar within form
    width = 3000
end type

event constructor
    long home, panel
    ribboncomboboxitem item
    ribbonspinitem number
    ribbonlargebuttonitem save
    home = insertcategorylast("&Home")
    panel = insertpanellast(home, "Order")
    item = create ribboncomboboxitem
    item.label = "Town"
    item.allowedit = true
    item.modified = "ue_modified"
    item.selectionchanged = "ue_chosen"
    item.additem("Oslo")
    item.additem("Rome")
    item.additem("Turin")
    townhandle = insertcomboboxlast(panel, item)
    save = create ribbonlargebuttonitem
    save.text = "&Save"
    save.shortcut = "Ctrl+S"
    save.clicked = "ue_save"
    insertlargebuttonlast(panel, save)
end event

event ue_modified (long handle)
    parent.note("town=" + parent.town())
end event

event ue_chosen (long handle, long position)
    parent.note("chosen" + String(position) + "=" + parent.town())
end event

event ue_save (long handle)
    parent.note("save:" + parent.town())
end event

type add from singlelineedit within form
    y = 900, width = 600, height = 90
end type

event change
    ribboncomboboxitem item
    if this.text = "" then return
    bar.getcombobox(townhandle, item)
    item.additem(this.text)
    bar.setcombobox(item)
end event

type told from statictext within form
    y = 1050, width = 2900
end type
