global type aside from window
    title = "Aside"
    width = 900, height = 500
    form owner
end type

type ok from commandbutton within aside
    x = 40, y = 200, width = 300, height = 90
    text = "OK"
    default = true
end type

event clicked
    form to = owner
    Close(parent)
    to.add()
end event
