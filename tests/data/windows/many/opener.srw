global type opener from window
    title = "Opener"
end type

public subroutine open_some (long count, boolean stays)
    long number
    for number = 1 to count
        plain it
        SetNull(it)
        Open(it, this)
        if not stays then Close(it)
    next
end subroutine

type try_some from commandbutton within opener
    x = 50, y = 50, width = 500
    text = "Some"
end type

event clicked
    open_some(40, false)
end event

type many from commandbutton within opener
    x = 50, y = 250, width = 500
    text = "Many"
end type

event clicked
    open_some(500, true)
end event
