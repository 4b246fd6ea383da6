global type aside from window
    title = "Aside"
    width = 900, height = 500
    windowtype = windowresponse
end type

type done from commandbutton within aside
    text = "Done"
    default = true
    x = 40, y = 40, width = 400, height = 90
end type

event clicked
    Close(parent)
end event
