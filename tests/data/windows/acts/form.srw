global type form from window
    title = "Form"
    width = 2900, height = 1900
end type

public subroutine tell (string what)
    told.text = what
end subroutine

event size
    tell("sized")
end event

event closequery
    tell("closed")
    return 1
end event

event rbuttondown
    tell("pressed right")
end event

type told from statictext within form
    x = 40, y = 1500, width = 900
end type

type press from commandbutton within form
    x = 40, y = 640, width = 500
    text = "&Press"
end type

event clicked
    parent.tell("clicked")
end event

type line from singlelineedit within form
    x = 40, y = 800, width = 900, height = 90
end type

event change
    parent.tell("changed")
end event

type town from dropdownlistbox within form
    x = 40, y = 920, width = 900, height = 400
    item = {"Oslo", "Rome", "Turin"}
end type

event selchange
    parent.tell("chosen")
end event

type track from htrackbar within form
    x = 40, y = 1040, width = 900, height = 150
    maximum = 100
end type

event linedown
    parent.tell("moved")
end event

type tray from statictext within form
    x = 1000, y = 640, width = 500, height = 200
    text = "Tray"
end type

event dragdrop
    parent.tell("dropped")
end event

type card from statictext within form
    x = 1000, y = 900, width = 500, height = 100
    text = "Card"
    dragauto = true
end type

type paper from olecontrol within form
    x = 1600, y = 640, width = 500, height = 400
    displaytype = oledisplayicon
    droptarget = true
end type

event dragdrop
    parent.tell("dropped from outside")
end event

type bar from ribbonbar within form
    width = 2800
end type

event constructor
    long home, panel
    ribboncomboboxitem place
    ribbonlargebuttonitem more
    ribbonmenu choices
    home = insertcategorylast("&Home")
    panel = insertpanellast(home, "Order")
    insertlargebuttonlast(panel, "&New", "ue_new", "new!")
    choices = create ribbonmenu
    choices.insertitemlast("&All", "ue_all", "")
    more = create ribbonlargebuttonitem
    more.text = "&More"
    more.setmenu(choices)
    insertlargebuttonlast(panel, more)
end event

event ue_new (long handle)
    parent.tell("new")
end event

event ue_all (long handle, long above, long position)
    parent.tell("all")
end event
