global type order from window
    title = "Order"
    width = 1900, height = 900
    windowtype = windowresponse
    string seen
end type

type sizes from groupbox within order
    x = 30, y = 30, width = 800, height = 400
    text = "Size"
end type

type small from radiobutton within order
    x = 80, y = 120
    text = "&Small"
    checked = true
end type

event clicked
    seen = seen + "small " + String(small.checked) + String(large.checked) + " "
end event

type large from radiobutton within order
    x = 80, y = 220
    text = "&Large"
end type

event clicked
    seen = seen + "large " + String(small.checked) + String(large.checked) + " "
end event

type now from radiobutton within order
    x = 900, y = 120
    text = "&Today"
end type

type gift from checkbox within order
    x = 900, y = 400
    text = "&Gift"
end type

event clicked
    seen = seen + "gift " + String(checked) + " "
end event

type ok from commandbutton within order
    x = 900, y = 560
    text = "OK"
    default = true
end type

event clicked
    title = seen
    if seen = "large falsetrue gift true small truefalse " then CloseWithReturn(parent, message.doubleparm + 1)
end event
