global type supplier from window
    title = "Supplier", width = 900, height = 500
    windowtype = windowresponse
end type

type name from singlelineedit within supplier
    x = 40, y = 40, width = 600, height = 90
end type

type ok from commandbutton within supplier
    text = "OK", default = true
    x = 40, y = 200, width = 400, height = 90
end type

event clicked
    deliveries owner = parent.ParentWindow()
    if owner.deed = "" then owner.lines.SetItem(owner.lines.GetRow(), "supplier", name.text)
    Close(parent)
end event
