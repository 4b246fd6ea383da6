// Opens windows in which a control gets one event after the other while it is being made, and something goes
// in each of these.
global type unmade from application
end type

global long left

event open
    string controls[] = {"plants", "bar"}, ways[] = {"control", "window", "close"}
    long which, way, number, gone
    for which = 1 to UpperBound(controls)
        for way = 1 to UpperBound(ways)
            number = 0
            left = 0
            while left = 0
                number++
                left = number
                victim it
                OpenWithParm(it, controls[which] + "/" + ways[way])
                if IsValid(it) then Close(it)
            end while
            if number > 1 then gone++
        end for
    end for
    message.longparm = gone
end event
