global type details from window
    title = "Details"
    windowtype = windowresponse
    width = 900, height = 500
end type

type ok from commandbutton within details
    x = 40, y = 40, width = 300, height = 90
    text = "OK"
    default = true
end type

event clicked
    Close(parent)
end event

type store from commandbutton within details
    x = 400, y = 40, width = 300, height = 90
    text = "Store"
end type

event clicked
    form owner = parent.ParentWindow()
    owner.store()
    Close(parent)
end event
