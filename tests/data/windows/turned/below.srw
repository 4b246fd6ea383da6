global type below from window
    title = "Below"
    width = 800, height = 400
end type

event open
    post ask()
end event

public subroutine ask ()
    form it
    Open(it)
    Close(this)
end subroutine
