// Controls that go in the middle of their own events, alone or with their window.
global type fleeting from application
    long gone
end type

event open
    string events[] = {"track", "end", "scroll", "scrolled", "day", "settled", "dropdown", "closeup", "date", "text"}
    string ways[] = {"control", "window", "close"}
    long i, way
    for way = 1 to 3
        for i = 1 to UpperBound(events)
            victim it
            OpenWithParm(it, events[i] + "/" + ways[way])
            if not IsValid(it) then gone++
        end for
    end for
end event

event close
    message.longparm = gone
end event
