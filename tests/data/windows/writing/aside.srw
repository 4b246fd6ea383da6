global type aside from window
    title = "Aside"
    width = 900, height = 400
    windowtype = windowpopup
end type
