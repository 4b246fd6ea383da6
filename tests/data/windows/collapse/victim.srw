global type victim from window
    width = 1400, height = 700
    string its_event, its_way
end type

public subroutine now (string what)
    window frame
    if what <> its_event then return
    its_event = ""
    frame = ParentWindow()
    case its_way
        when "closesheet"
            Close(this)
        when "destroysheet"
            destroy this
        when "closeframe"
            if IsValid(frame) then Close(frame)
        when "destroyframe"
            if IsValid(frame) then destroy frame
    end case
end subroutine

event constructor
    string what = message.stringparm
    title = "Sheet " + Left(what, 1)
    if Left(what, 1) <> "2" then return
    its_event = Mid(what, 2, Pos(what, "/") - 2)
    what = Mid(what, Pos(what, "/") + 1)
    its_way = Left(what, Pos(what, "/") - 1)
    now("constructor")
end event

event open
    now("open")
end event

event activate
    now("activate")
end event

event deactivate
    now("deactivate")
end event

event size
    now("size")
end event

event closequery
    now("closequery")
end event

event close
    now("close")
end event

event destructor
    now("destructor")
end event

type field from singlelineedit within victim
    x = 50, y = 50
end type

event getfocus
    parent.now("focus")
end event

event losefocus
    parent.now("left")
end event
