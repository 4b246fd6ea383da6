global type victim from window
    title = "Victim"
    width = 1400, height = 700
    windowtype = windowresponse
    string its_event, its_way
end type

public subroutine now (string what)
    if what <> its_event then return
    its_event = ""
    if its_way = "close" then
        Close(this)
    else
        destroy this
    end if
end subroutine

event constructor
    its_event = Left(message.stringparm, Pos(message.stringparm, "/") - 1)
    its_way = Mid(message.stringparm, Pos(message.stringparm, "/") + 1)
    now("constructor")
end event

event open
    now("open")
end event

event activate
    now("activate")
end event

event keydown
    now("key")
end event

event mousemove
    now("moved")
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

type first from commandbutton within victim
    x = 300, y = 160
    text = "First"
end type

event constructor
    now("button made")
end event

event getfocus
    now("button focused")
end event

event losefocus
    now("button left")
end event

event clicked
    now("clicked")
end event

type second from commandbutton within victim
    x = 300, y = 320
    text = "Second"
end type

type box from singlelineedit within victim
    x = 800, y = 160
    limit = 3
end type

event getfocus
    now("edit focused")
end event

event change
    now("edit changed")
    if Len(text) = 2 then text = ""
    if text = "" then now("edit emptied")
end event

event modified
    now("edit modified")
end event

event losefocus
    now("edit left")
end event
