global type aside from window
    title = "Aside"
    x = 2200, y = 40, width = 900, height = 400
end type

type note from singlelineedit within aside
    x = 40, y = 40, width = 600
end type
