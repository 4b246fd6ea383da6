global type panel from window
    title = "Panel"
    width = 1000, height = 700
end type

event open
    if message.stringparm <> "" then title = message.stringparm
end event

type find from singlelineedit within panel
    x = 40, y = 40, width = 600
end type

type go from commandbutton within panel
    x = 40, y = 180, width = 350
    text = "&Go"
end type

event clicked
    window frame = parent.GetActiveSheet()
    parent.title = "Went " + String(parent.dockingstate)
end event
