// Two documents that people look at and work on.
global type papers from application
end type

event open
    form it
    Open(it)
end event
