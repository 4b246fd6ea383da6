global type victim from window
    title = "Victim"
    width = 1800, height = 900
end type

public subroutine now (string what, windowbase control)
    string way
    if left = 0 or Left(message.stringparm, Len(what)) <> what then return
    left = left - 1
    if left > 0 then return
    way = Mid(message.stringparm, Len(what) + 2)
    case way
        when "control"
            destroy control
        when "window"
            destroy this
        else
            Close(this)
    end case
end subroutine

type plants from treeview within victim
    width = 700, height = 500
end type

event other
    now("plants", this)
end event

type bar from ribbonbar within victim
    y = 500, width = 1700
end type

event other
    now("bar", this)
end event
