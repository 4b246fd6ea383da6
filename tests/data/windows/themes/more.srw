// What the first window has no room for. Others change the colours by its events.
global type more from window
    title = "More"
    width = 2743, height = 1900
    menuname = "m_more"
    event night ovm_custom01
    event day ovm_custom02
end type

event night
    ApplyTheme("@THEMES@/dark")
end event

event day
    ApplyTheme("Do Not Use Themes")
end event

event open
    Send(bar.handle, 12, 0, "Ready")
    ribbon.insertpanellast(ribbon.insertcategorylast("&Home"), "Order")
    ribbonpanelitem panel
    ribbon.getpanel("Order", panel)
    ribbon.insertlargebuttonlast(panel.itemhandle, "&New", "", "new!")
    ribbon.insertsmallbuttonlast(panel.itemhandle, "&Copy", "", "copy!")
    ribbon.insertcheckboxlast(panel.itemhandle, "&Paid", "")
    ribbon.insertcomboboxlast(panel.itemhandle, "Town")
    note.PasteRTF("{\rtf1 Dear {\b customer},}")
    towns.selectitem(1)
end event

type ribbon from ribbonbar within more
    width = 2743
end type

type note from richtextedit within more
    x = 40, y = 560, width = 1500, height = 640
    toolbar = true, rulerbar = true, statusbar = true
end type

type sales from graph within more
    x = 1600, y = 560, width = 1000, height = 640
    title = "Orders"
    legend = 2
end type

type towns from picturelistbox within more
    x = 40, y = 1240, width = 400, height = 300
    item = {"Paris", "Oslo"}
end type

type town from dropdownpicturelistbox within more
    x = 480, y = 1240, width = 400, height = 300
    item = {"Paris", "Oslo"}
end type

type desk from dynamictab within more
    x = 920, y = 1240, width = 400, height = 300
end type

type film from animation within more
    x = 1360, y = 1240, width = 300, height = 300
end type

type done from vprogressbar within more
    x = 1700, y = 1240, width = 60, height = 300
    position = 40
end type

type track from vtrackbar within more
    x = 1800, y = 1240, width = 120, height = 300
    position = 40
end type

type slider from vscrollbar within more
    x = 1960, y = 1240, width = 80, height = 300
    position = 40
end type

type logo from picture within more
    x = 2080, y = 1240
    picturename = "User!"
end type

type site from picturehyperlink within more
    x = 2200, y = 1240
    picturename = "Find!"
end type

type around from roundrectangle within more
    x = 2080, y = 1380, width = 200, height = 160
end type

type beside from oval within more
    x = 2320, y = 1380, width = 200, height = 160
end type

type bar from statusbar within more
end type
