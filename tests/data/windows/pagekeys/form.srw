global type form from window
    title = "Keys"
    width = 1400, height = 700
end type

event keydown
    if key = keyletterx then title = title + "X"
    if key = keyf5 then title = title + "F5"
    if key = keyenter then title = title + "Enter"
    if key = keyescape then Close(this)
end event

type page from webbrowser within form
    width = 600, height = 600
end type

type done from commandbutton within form
    x = 700, width = 600
    default = true
end type

event clicked
    title = title + "Pressed"
end event
