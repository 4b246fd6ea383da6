global type desk from window
    windowtype = windowmdi
    title = "Desk"
    menuname = "tools"
    width = 3000, height = 2000
    event ping (long times)
end type

event timer
    Timer(0)
    title = "Rung"
end event

event ping
    title = "Pinged"
end event

type places from graph within desk
    graphtype = graphscatter
end type
