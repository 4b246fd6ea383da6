global type asking from noting
    title = "Asking"
    windowtype = windowresponse
end type

type done from commandbutton within asking
    x = 40, y = 200, width = 300, text = "OK", default = true
end type

event clicked
    Close(parent)
end event

type leave from commandbutton within asking
    x = 400, y = 200, width = 300, text = "Cancel", cancel = true
end type

event clicked
    Close(parent)
end event
