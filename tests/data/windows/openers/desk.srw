global type desk from window
end type

event open
    post ask()
end event

public subroutine ask ()
    question one
    Open(one)
end subroutine
