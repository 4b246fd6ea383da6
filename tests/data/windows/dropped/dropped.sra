// A form that documents are dropped on, and dragged from.
global type dropped from application
end type

event open
    form it
    Open(it)
end event
