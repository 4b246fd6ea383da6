// Opens beside the form.
global type noting from window
    title = "Noting"
    x = 2200, y = 100, width = 900, height = 400
    windowtype = windowpopup
end type

type note from singlelineedit within noting
    x = 40, y = 40, width = 600
end type
