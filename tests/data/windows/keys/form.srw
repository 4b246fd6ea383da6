global type form from window
    title = "Form"
    width = 2000, height = 1500
end type

public subroutine note (string what)
    this.title += " " + what
end subroutine


type line from singlelineedit within form
    x = 40, y = 640, width = 600, height = 90
end type

type lines from multilineedit within form
    x = 40, y = 760, width = 600, height = 200
end type

type letter from richtextedit within form
    x = 40, y = 1000, width = 600, height = 200
end type

type town from dropdownlistbox within form
    x = 700, y = 640, width = 600, height = 400
    item = {"Oslo", "Rome"}
end type

type goods from gridlet within form
    x = 700, y = 760, width = 900, height = 300
end type

event constructor
    this.Create("string{9} name width 90~nstring{9} place width 90")
    this.ImportString("Tea~tOslo~r~nInk~tRome")
end event

type add from commandbutton within form
    x = 700, y = 1100, width = 400, height = 100
    text = "&New line"
end type

event clicked
    note("new")
end event

type ok from commandbutton within form
    x = 1150, y = 1100, width = 200, height = 100
    text = "OK", default = true
end type

event clicked
    note("ok")
end event

type stop from commandbutton within form
    x = 1400, y = 1100, width = 200, height = 100
    text = "Stop", cancel = true
end type

event clicked
    note("stop")
end event
