global type form from window
    title = "Boxes"
    width = 2000, height = 900
    integer count
end type

event open
    rows.InsertRow(0)
    rows.SetFocus()
end event

type rows from gridlet within form
    x = 40, y = 40, width = 1800, height = 400
    gridletname = "items"
end type

event itemchange
    told.text += data + ","
    count += 1
    if Mod(count, 3) = 0 then told.text += " "
end event

type told from statictext within form
    x = 40, y = 500, width = 1800, height = 90
end type

type commands from gridlet within form
    x = 40, y = 620, width = 1800, height = 200
    gridletname = "commands"
end type

event clicked
    told.text += "clicked "
end event

event buttonclicked
    told.text += gto.name + " "
end event
