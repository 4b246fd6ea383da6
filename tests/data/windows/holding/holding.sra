// Controls in which people drag something with the pointer, while a program disables or hides them.
global type holding from application
end type

event open
    form it
    Open(it)
end event
