// Begins an event, which closes it.
global type question from window
    windowtype = windowresponse
    width = 500, height = 300
end type

event open
    events.asked[events.next_level] = this
    events.post work(events.next_steps, events.next_level)
end event

public subroutine leave ()
    Close(this)
end subroutine
