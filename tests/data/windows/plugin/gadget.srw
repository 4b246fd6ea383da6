global type gadget from window
    windowtype = windowchild
    title = "Gadget"
    width = 1400, height = 800
end type

type go from commandbutton within gadget
    x = 50, y = 50, width = 500
    text = "&Press"
end type

event clicked
    text = "Pressed"
end event

type forbidden from commandbutton within gadget
    x = 50, y = 250, width = 500
    text = "&Delete"
end type

event clicked
    try
        FileDelete("anything")
        text = "Deleted"
    catch (runtimeerror error)
        text = "Refused"
    end try
end event
