// Makes its parts itself: those it wants.
global type handmade from window
end type

on handmade.create
    call super::create
    second = create second
    control = {second}
end on

type first from commandbutton within handmade
end type

type second from commandbutton within handmade
end type
