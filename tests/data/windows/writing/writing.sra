// A letter whose program works on it, and on its window, between two letters.
global type writing from application
end type

event open
    form it
    Open(it)
end event
