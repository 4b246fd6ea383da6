// Lists that people choose from and drag out of.
global type form from window
    title = "Trays"
    width = 2400, height = 1000
end type

public subroutine note (string what)
    state.text += what + " "
end subroutine

type tray from listbox within form
    x = 100, y = 100, width = 500, height = 300
    item = {"Tea", "Ink"}
    dragauto = true
end type

event selchange
    note("chosen" + String(index))
end event

type basket from listbox within form
    x = 700, y = 100, width = 500, height = 300
end type

event dragdrop
    note("drop" + String(index))
end event

type goods from gridlet within form
    x = 1300, y = 100, width = 900, height = 300
end type

event constructor
    this.Create("string name~nlong number")
    this.ImportString("Tea~t1~r~nInk~t2")
end event

event clicked
    note("drag" + String(this.Drag(dragbegin)))
end event

type state from statictext within form
    x = 700, y = 500, width = 1600, height = 300
end type

type unit from dropdownlistbox within form
    x = 100, y = 420, width = 500, height = 300
    item = {"Bag", "Box"}
    dragauto = true
end type

event selchange
    note("unit" + String(index))
end event

type maker from dropdownlistbox within form
    x = 100, y = 540, width = 500, height = 300
    allowediting = true
    dragauto = true
end type

event rbuttondown
    note("pressed on " + text)
end event
