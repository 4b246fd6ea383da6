global type aside from window
    title = "Aside"
    width = 900, height = 400
end type

type price from singlelineedit within aside
    x = 40, y = 40, width = 600
end type
