global type job from window
    width = 1800, height = 1000
    string number
end type

event constructor
    number = message.stringparm
    title = "Job " + number
end event

public subroutine typed (string what)
    garage frame
    frame = ParentWindow()
    frame.note(what + ":")
end subroutine

event activate
    garage frame
    frame = ParentWindow()
    frame.here = this
    frame.note(">")
end event

type customer from singlelineedit within job
    x = 40, y = 40, width = 900, height = 90
end type

event modified
    parent.typed(text)
end event

type town from dropdownlistbox within job
    x = 40, y = 160, width = 900, height = 400
    allowediting = true
end type

event modified
    parent.typed(text)
end event

type price from editmask within job
    x = 40, y = 280, width = 900, height = 90
    mask = "##0"
end type

event modified
    parent.typed(text)
end event
