// Opens a window for each way to take away what its menu is just doing.
global type brittle from application
end type

event open
    long way
    victim all[8]
    for way = 1 to 8
        OpenWithParm(all[way], way)
    end for
end event
