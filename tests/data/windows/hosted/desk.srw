global type desk from window
    windowtype = windowmdi
    title = "Desk"
    width = 3000, height = 2000
end type
