global type form from window
    title = "Picking"
    width = 3000, height = 1400
    string log
end type

public subroutine note (string what)
    log += what + " "
    told.text = log
end subroutine

event open
    string rows = "1~tOne~r~n2~tTwo~r~n3~tThree~r~n4~tFour"
    byscript.ImportString(rows)
    byitself.ImportString(rows)
end event

type byscript from gridlet within form
    x = 40, y = 40, width = 1200, height = 600
    gridletname = "medicines"
end type

event clicked
    parent.note("clicked")
    Drag(dragbegin)
end event

type byitself from gridlet within form
    x = 1400, y = 40, width = 1200, height = 600
    gridletname = "medicines"
    dragauto = true
end type

event clicked
    parent.note("never")
end event

type basket from listbox within form
    x = 40, y = 800, width = 600, height = 300
end type

event dragdrop
    gridlet from = source
    parent.note("dropped" + String(from.GetRow()) + "," + String(from.GetClickedRow()))
end event

type quit from commandbutton within form
    x = 800, y = 800, width = 500
    text = "Quit"
    cancel = true
end type

event clicked
    parent.note("cancelled")
end event

type told from statictext within form
    x = 40, y = 1150, width = 2800
end type
