global type victim from window
    title = "Victim"
    width = 2400, height = 1700
    windowtype = windowresponse
    string its_event, its_way
    boolean has_gone
end type

public subroutine now (string what, windowbase control)
    if what <> its_event then return
    its_event = ""
    has_gone = true
    case its_way
        when "control"
            destroy control
        when "window"
            destroy this
        else
            Close(this)
    end case
end subroutine

event open
    its_event = Left(message.stringparm, Pos(message.stringparm, "/") - 1)
    its_way = Mid(message.stringparm, Pos(message.stringparm, "/") + 1)
end event

event closequery
    if has_gone or its_event = "" then return 0
    title = "Victim without " + its_event
    its_event = ""
    return 1
end event

type track from htrackbar within victim
    x = 30, y = 30
end type

event thumbtrack
    now("track", this)
end event

event endscroll
    now("end", this)
end event

type scroll from hscrollbar within victim
    x = 30, y = 170
end type

event linedown
    now("scroll", this)
end event

event endscroll
    now("scrolled", this)
end event

type month from monthcalendar within victim
    x = 30, y = 270
end type

event datechanged
    now("day", this)
end event

event datesel
    now("settled", this)
end event

type picker from datepicker within victim
    x = 30, y = 1070
    allowediting = true
end type

event dropdown
    now("dropdown", this)
end event

event closeup
    now("closeup", this)
end event

event valuechanged
    now("date", this)
end event

event userstring
    now("text", this)
end event
