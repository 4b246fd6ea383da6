global type form from window
    title = "Documents"
    width = 2600, height = 1400
    string told
end type

public subroutine tell (string what)
    told = told + what + ";"
end subroutine

type shown from olecontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    border = true
end type

event saveobject
    tell("saveobject")
end event

event save
    tell("save")
end event

event datachange
    tell("datachange")
end event

event viewchange
    tell("viewchange")
end event

type other from olecontrol within form
    x = 1300, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
end type
