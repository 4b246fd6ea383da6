global type plain from window
    title = "Plain"
    width = 900, height = 500
    windowtype = windowpopup
end type

type name from singlelineedit within plain
    x = 50, y = 50
end type
