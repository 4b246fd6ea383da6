global type form from window
    title = "Ribbon"
    width = 3200, height = 1600
    string wrong
end type

public subroutine is (string what, any got, any wanted)
    if String(got) = String(wanted) then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine items ()
    ribboncategoryitem home
    ribbonpanelitem panel
    ribbonlargebuttonitem save
    ribboncheckboxitem paid
    ribboncomboboxitem town
    ribbonmenu more
    ribbonmenuitem item
    any found
    is("categories", bar.getcategorycount(), 2)
    is("getcategory", bar.getcategory("home", home), 1)
    is("its text", home.text, "&Home")
    is("its place", bar.getcategoryindex(home.itemhandle), 1)
    is("getpanel", bar.getpanel("Order", panel), 1)
    is("its items", bar.getchilditemcount(panel.itemhandle), 5)
    is("getitemparent", bar.getitemparent(panel.itemhandle, found), 1)
    is("what it is", ClassName(found), "ribboncategoryitem")
    is("by tag", bar.getitembytag("paid", paid), 1)
    is("checked", paid.checked, false)
    is("of another kind", bar.getitembytag("paid", save), -1)
    is("none", bar.getitembytag("nothing", found), -1)

    save = create ribbonlargebuttonitem
    save.text = "&Save"
    save.picturename = "save!"
    save.shortcut = "Ctrl+S"
    save.clicked = "ue_Save"
    save.tag = "save"
    save.defaultcommand = true
    more = create ribbonmenu
    is("insertitemlast", more.insertitemlast("As &PDF", "ue_menu", ""), 1)
    is("addseparatoritem", more.addseparatoritem(), 2)
    is("below one", more.insertitemlast(1, "Large", "ue_menu", ""), 1)
    is("getitemcount", more.getitemcount(1), 1)
    is("below a line", more.insertitemlast(2, "Never", "", ""), -1)
    item = create ribbonmenuitem
    is("getitem", more.getitem(1, 1, item), 1)
    is("its text", item.text, "Large")
    item.itemtype = 7
    is("no such type", more.setitem(1, item), -1)
    is("setmenu", save.setmenu(more), 1)
    save.itemhandle = bar.insertlargebuttonlast(panel.itemhandle, save)
    is("a handle", save.itemhandle > 0, true)
    is("in a category", bar.insertlargebuttonlast(home.itemhandle, save), -1)
    save.enabled = false
    is("setlargebutton", bar.setlargebutton(save), 1)
    is("getitem", bar.getitem(save.itemhandle, found), 1)
    save = found
    is("disabled", save.enabled, false)
    save.enabled = true
    is("setitem", bar.setitem(save), 1)

    is("getcombobox", bar.getcombobox("Town", town), 1)
    is("its width as shown", town.width > 0 and town.labelwidth > 0 and town.height > 0, true)
    town.boxhandle = town.itemhandle
    is("additem", town.additem("Oslo"), 1)
    is("additem", town.additem("Paris"), 2)
    is("finditem", town.finditem("pa", 0), 2)
    is("selectitem", town.selectitem(2), 2)
    is("setcombobox", bar.setcombobox(town), 1)
    is("its list", bar.getcombobox("Town", town), 1)
    is("its list", town.totalitems(), 2)
    is("its choice", town.selectedindex(), 2)
end subroutine

public subroutine descriptions ()
    string json
    json = bar.exportjson()
    is("importjson", bar.importjson(json), 1)
    is("the same", bar.exportjson() = json, true)
    is("importxml", bar.importxml(bar.exportxml()), 1)
    is("the same", bar.exportjson() = json, true)
    is("damaged", bar.importjson("{"), -1)
    is("the same", bar.exportjson() = json, true)
    is("exporttojsonfile", bar.exporttojsonfile("bar.json"), 1)
    is("importfromjsonfile", bar.importfromjsonfile("bar.json"), 1)
    is("no such file", bar.importfromxmlfile("bar.xml"), -1)
    FileDelete("bar.json")
end subroutine

public subroutine heights ()
    int usual
    usual = bar.height
    bar.height = 1000
    is("a height of its own", bar.height, usual)
    bar.textsize = -16
    is("room for larger letters", bar.height > usual, true)
    is("all of it", bar.height, bar.getbestheight())
    bar.textsize = -9
end subroutine

event open
    items()
    heights()
    descriptions()
    found.text = "Wrong:" + wrong
end event

event size
    bar.width = this.workspacewidth()
end event

type bar from ribbonbar within form
    width = 3200
end type

event constructor
    long home, panel, group
    home = this.insertcategorylast("&Home")
    this.insertcategorylast("&View")
    panel = this.insertpanellast(home, "Order")
    this.insertlargebuttonlast(panel, "&New", "ue_new", "new!")
    group = this.insertgrouplast(panel, "edit")
    this.insertsmallbuttonlast(group, "&Copy", "ue_new", "copy!")
    this.insertsmallbuttonlast(group, "&Paste", "ue_new", "paste!")
    this.insertcheckboxlast(panel, "&Paid", "ue_paid")
    this.insertcheckboxlast(panel, "&Sent", "ue_new")
    this.insertcomboboxlast(panel, "Town")
    ribboncheckboxitem paid
    this.getcheckbox("Paid", paid)
    paid.tag = "paid"
    this.setcheckbox(paid)
end event

event ue_new (long handle)
    ribbonlargebuttonitem item
    found.text = "New"
end event

event ue_save (long handle)
    ribbonlargebuttonitem item
    this.getlargebutton(handle, item)
    found.text = "Save " + item.text
end event

event ue_menu (long handle, long above, long position)
    found.text = "Menu " + String(above) + " " + String(position)
end event

event ue_paid (long handle, long state)
    found.text = "Paid " + String(state)
end event

event categoryselectionchanging
    if newindex = 2 and found.text = "Stay" then return 1
end event

event categoryselectionchanged
    found.text = "Category " + String(oldindex) + " " + String(newindex)
end event

event categorycollapsed
    found.text = "Collapsed " + String(index)
end event

type found from commandbutton within form
    y = 1000, width = 2500
end type
