// Tells that something takes a while, and closes itself.
global type passing from window
    title = "One moment"
    windowtype = windowresponse
    width = 900, height = 500
end type

event open
    post pass()
end event

public subroutine pass ()
    long step
    for step = 1 to 4
        Yield()
    end for
    Close(this)
end subroutine

type told from statictext within passing
    x = 40, y = 40, width = 600, height = 90
    text = "One moment"
end type
