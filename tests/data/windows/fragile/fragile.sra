// Opens one window after the other, each of which goes in the middle of another event.
global type fragile from application
end type

event open
    string events[] = {"constructor", "open", "activate", "button made", "button focused", "clicked", &
        "button left", "key", "moved", "closequery", "close", "destructor", "size"}, ways[] = {"close", "destroy"}
    long i, way
    for way = 1 to 2
        for i = 1 to UpperBound(events)
            victim it
            OpenWithParm(it, events[i] + "/" + ways[way])
        next
    next
end event
