global type notice from window
    title = "Error"
    width = 900, height = 400
    windowtype = windowresponse
end type
