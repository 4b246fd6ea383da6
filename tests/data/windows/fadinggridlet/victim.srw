global type victim from window
    title = "Victim"
    width = 4300, height = 900
    windowtype = windowresponse
    string its_event, its_way, mistakes
end type

public subroutine now (string what)
    if what <> its_event then return
    its_event = ""
    fadinggridlet.happened++
    case its_way
        when "close"
            Close(this)
        when "destroy window"
            destroy this
        when "destroy gridlet"
            destroy orders
        when "reset"
            orders.Reset()
        when "create"
            orders.Create("long other", mistakes)
        when "modify"
            orders.Modify("id width 60")
        when "hide"
            orders.visible = false
    end case
end subroutine

event open
    long i
    its_event = Left(message.stringparm, Pos(message.stringparm, "/") - 1)
    its_way = Mid(message.stringparm, Pos(message.stringparm, "/") + 1)
    for i = 1 to 40
        orders.SetItem(orders.InsertRow(0), "id", i)
    end for
end event

type orders from gridlet within victim
    width = 4200, height = 600
    gridletname = "orders"
end type

event getfocus
    now("getfocus")
end event

event losefocus
    now("losefocus")
end event

event clicked
    now("clicked")
end event

event doubleclicked
    now("doubleclicked")
end event

event lbuttonup
    now("lbuttonup")
end event

event mousemove
    now("mousemove")
end event

event key
    now("key")
end event

event changing
    now("changing")
end event

event itemchange
    now("itemchange")
end event

event itemfocuschanged
    now("itemfocuschanged")
end event

event itemvalidationerror
    now("itemvalidationerror")
end event

event messagetext
    now("messagetext")
end event

event rowchanging
    now("rowchanging")
end event

event rowchange
    now("rowchange")
end event

event tabout
    now("tabout")
end event

event processenter
    now("processenter")
end event

event vscroll
    now("vscroll")
end event

event dropdown
    now("dropdown")
end event

event closedropdown
    now("closedropdown")
end event

event scrollend
    now("scrollend")
end event

event resize
    now("resize")
end event

type other from commandbutton within victim
    y = 640
    text = "Other"
end type

// The Gridlet scrolls while no message of its own is being answered.
event clicked
    if its_event <> "scrolled" then return
    its_event = "vscroll"
    orders.ScrollToRow(1)
end event
