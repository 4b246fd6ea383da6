// Opens one window after the other, whose Gridlet loses something in the middle of one of its events.
global type fadinggridlet from application
    long opened, gone
end type

event open
    string events[] = {"getfocus", "losefocus", "clicked", "doubleclicked", "lbuttonup", "mousemove", "key",
        "changing", "itemchange", "itemfocuschanged", "itemvalidationerror", "messagetext", "rowchanging",
        "rowchange", "tabout", "processenter", "vscroll", "dropdown", "closedropdown", "scrollend", "resize"}
    string ways[] = {"close", "destroy window", "destroy gridlet", "reset", "create", "hide"}
    long i, way
    for way = 1 to UpperBound(ways)
        for i = 1 to UpperBound(events)
            victim it
            if OpenWithParm(it, events[i] + "/" + ways[way]) = 1 then opened++
            if not IsValid(it) then gone++
        end for
    end for
end event

event close
    message.longparm = opened * 1000 + gone
end event
