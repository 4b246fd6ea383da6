global type note from window
    title = "Note"
    width = 1000, height = 500
end type

type words from singlelineedit within note
    x = 40, y = 40, width = 800, height = 90
end type

type more from singlelineedit within note
    x = 40, y = 160, width = 800, height = 90
end type
