global type desk from window
    title = "Desk"
    width = 2400, height = 1600
    windowtype = windowmdi
end type

event open
    form sheet
    OpenSheet(sheet, this)
end event
