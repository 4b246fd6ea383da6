// That a timer opens for a moment.
global type notice from window
    title = "Notice"
    x = 3000, width = 900, height = 500
end type

type note from singlelineedit within notice
    x = 40, y = 40, width = 600, height = 90
end type
