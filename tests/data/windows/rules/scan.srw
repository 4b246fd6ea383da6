// Asks for a text and ends with Enter.
global type scan from window
    title = "Scan"
    width = 900, height = 400
    windowtype = windowresponse
end type

type code from singlelineedit within scan
    x = 40, y = 40, width = 600
end type

type done from commandbutton within scan
    x = 40, y = 180, width = 400, height = 90
    text = "Done"
    default = true
end type

event clicked
    CloseWithReturn(parent, code.text)
end event
