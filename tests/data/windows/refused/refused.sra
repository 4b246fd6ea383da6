// Texts that are refused, and what makes them right.
global type refused from application
end type

event open
    form it
    Open(it)
end event
