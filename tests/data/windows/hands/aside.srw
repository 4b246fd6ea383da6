global type aside from window
    title = "Aside"
    width = 900, height = 500
end type

type note from singlelineedit within aside
    x = 40, y = 40, width = 600, height = 90
end type

type leave from commandbutton within aside
    x = 40, y = 200, width = 300, height = 90
    text = "Leave"
    cancel = true
end type

event clicked
    Close(parent)
end event
