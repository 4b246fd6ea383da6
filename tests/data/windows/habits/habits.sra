// What people are used to from other programs. The form writes down in its title what it hears of.
global type habits from application
end type

event open
    form it
    Open(it)
end event
