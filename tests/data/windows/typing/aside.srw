global type aside from window
    title = "Aside"
    width = 900, height = 400
    form beside
end type

type price from singlelineedit within aside
    x = 40, y = 40, width = 600
    text = "12,50"
end type

type hide_row from commandbutton within aside
    x = 40, y = 180, width = 400, height = 90
    text = "Hide"
end type

event clicked
    beside.hide_row()
end event
