// More than a small screen has room for.
global type form from window
    title = "Settings"
    windowtype = windowresponse
    width = 1200, height = 6000
end type

type first from singlelineedit within form
    x = 40, y = 40, width = 1000, text = "first"
end type

type ok from commandbutton within form
    x = 40, y = 5700, text = "OK"
end type

event clicked
    Close(parent)
end event

type more from commandbutton within form
    x = 40, y = 200, text = "More"
end type

event clicked
    last.visible = true
    last.SetFocus()
end event

type last from commandbutton within form
    x = 40, y = 5900, text = "Last", visible = false
end type

type bar from statusbar within form
end type
