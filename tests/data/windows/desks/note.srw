global type note from window
    title = "Note"
    width = 1000, height = 500
end type

type before from singlelineedit within note
    x = 40, y = 40
end type

type text from singlelineedit within note
    x = 40, y = 200
end type
