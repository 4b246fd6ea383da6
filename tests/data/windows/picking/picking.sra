// Rows that are dragged out of Gridlets.
global type picking from application
end type

event open
    form it
    Open(it)
end event
