global type aside from window
    title = "Aside"
    width = 900, height = 400
end type

type note from singlelineedit within aside
    x = 40, y = 40, width = 700
end type
