global type lookup from window
    title = "Lookup"
    windowtype = windowresponse
    width = 900, height = 500
end type

type found from singlelineedit within lookup
    x = 40, y = 40, width = 600, height = 90
end type

type ok from commandbutton within lookup
    x = 40, y = 200, width = 300, height = 90
    text = "OK"
    default = true
end type

event clicked
    CloseWithReturn(parent, found.text)
end event
