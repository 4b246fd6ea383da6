global type question from window
    title = "Question"
    width = 900, height = 400
    windowtype = windowresponse
end type

type ok from commandbutton within question
    text = "OK", default = true
end type

event clicked
    Close(parent)
end event

type more from commandbutton within question
    y = 200, text = "More"
end type

event clicked
    note it
    OpenSheet(it, frame)
    Close(parent)
end event
