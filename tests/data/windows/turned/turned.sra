// Pages that a program turns, with other things in the same places.
global type turned from application
end type

event open
    below it
    Open(it)
end event
