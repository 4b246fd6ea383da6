// Text in the fields of a ribbon bar, and what acts on it.
global type towns from application
end type

event open
    form it
    Open(it)
end event
