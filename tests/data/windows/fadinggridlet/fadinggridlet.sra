// Opens one window after the other, whose Gridlet loses something in the middle of one of its events.
global type fadinggridlet from application
    long happened, gone
end type

event open
    string events[] = {"getfocus", "losefocus", "clicked", "doubleclicked", "lbuttonup", "mousemove", "key",
        "changing", "itemchange", "itemfocuschanged", "itemvalidationerror", "messagetext", "rowchanging",
        "rowchange", "tabout", "processenter", "vscroll", "dropdown", "closedropdown", "scrollend", "resize", "scrolled"}
    string ways[] = {"close", "destroy window", "destroy gridlet", "reset", "create", "modify", "hide"}
    long i, way, before
    string missed
    for way = 1 to UpperBound(ways)
        for i = 1 to UpperBound(events)
            victim it
            OpenWithParm(it, events[i] + "/" + ways[way])
            if not IsValid(it) then gone++
            if happened <> before + 1 then missed = missed + events[i] + "/" + ways[way] + " "
            before = happened
        end for
    end for
    if missed <> "" then MessageBox("Never happened", missed)
end event

event close
    message.longparm = happened * 1000 + gone
end event
