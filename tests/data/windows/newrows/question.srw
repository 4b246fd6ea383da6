global type question from window
    title = "Question"
    windowtype = windowresponse
    width = 900, height = 500
end type

type ok from commandbutton within question
    x = 40, y = 200, width = 300, height = 90
    text = "OK"
    default = true
end type

event clicked
    Close(parent)
end event
