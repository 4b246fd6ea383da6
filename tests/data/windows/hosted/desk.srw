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
    helper beside, unopened = create helper
    OpenWithParm(beside, times, "helper", unopened, "__ORVANT_IDE__")
end event

type places from graph within desk
    graphtype = graphscatter
end type
