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
