// Opens one window after the other, each of which goes in the middle of another event.
global type fragile from application
    long opened, gone
end type

event open
    string events[] = {"constructor", "open", "activate", "button made", "button focused", "clicked",
        "button left", "key", "moved", "closequery", "close", "destructor", "size",
        "edit focused", "edit changed", "edit modified", "edit left", "edit emptied"}
    string ways[] = {"close", "destroy"}
    long i, way
    for way = 1 to 2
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
