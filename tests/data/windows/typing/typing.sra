// Forms in which something else happens between two letters.
global type typing from application
end type

event open
    form it
    Open(it)
end event
