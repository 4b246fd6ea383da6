global type saving from window
    title = "Saving"
    width = 900, height = 400
    windowtype = windowpopup
end type
