// Opens one window after the other, whose Gridlet loses something in the middle of one of its events.
global type fadinggridlet from application
    long happened, gone
    victim shown
end type

event open
    string events[] = {"clicked", "doubleclicked", "lbuttonup", "mousemove", "rbuttondown", "rbuttonup", "rbuttondblclk",
        "buttonclicking", "buttonclicked", "dragenter", "dragwithin", "dragdrop", "dragleave",
        "getfocus", "losefocus", "key", "escape", "processenter", "tabout", "backtabout", "tabupout",
        "tabdownout", "scrollhome", "scrollend", "scrolllinehome", "scrolllineend",
        "changing", "itemchange", "itemfocuschanged", "itemvalidationerror", "messagetext", "rowchanging", "rowchange",
        "vscroll", "hscroll", "dropdown", "closedropdown", "resize",
        "expanding", "expanded", "collapsing", "collapsed", "treenodeselecting", "treenodeselected",
        "retrievestart", "retrieverow", "retrieveend", "sql", "updatestart", "updateend", "dberror", "scrolled", "painted"}
    string ways[] = {"close", "destroy window", "destroy gridlet", "disconnect", "destroy transaction", "reset",
        "create", "modify", "hide"}
    long i, way, before
    string missed
    for way = 1 to UpperBound(ways)
        for i = 1 to UpperBound(events)
            OpenWithParm(shown, events[i] + "/" + ways[way])
            if not IsValid(shown) then gone++
            if happened <> before + 1 then missed = missed + events[i] + "/" + ways[way] + " "
            before = happened
        end for
    end for
    if missed <> "" then MessageBox("Never happened", missed)
end event

event close
    message.longparm = happened * 1000 + gone
end event
