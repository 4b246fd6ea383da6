// Opens one window after the other, in each of which something goes in the middle of another event.
global type breaking from application
    long opened, gone
end type

event open
    string events[] = {"tree clicked", "selchanging", "selchanged", "itempopulate", "itemexpanding",
        "itemexpanded", "itemcollapsing", "itemcollapsed", "deleteitem", "sort", "beginlabeledit",
        "endlabeledit", "treekey", "tree left", "page changing", "page changed", "page made", "page gone",
        "page clicked", "tab clicked", "tab key", "nothing"}
    string ways[] = {"window", "control", "close"}
    long i, way
    for way = 1 to 3
        for i = 1 to UpperBound(events)
            victim it
            if OpenWithParm(it, events[i] + "/" + ways[way]) = 1 then opened++
            if not IsValid(it) then gone++
        end for
    end for
end event

event close
    message.longparm = opened * 100 + gone
end event
