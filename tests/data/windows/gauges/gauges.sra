// Controls that others have written.
global type gauges from application
end type

event open
    form it
    Open(it)
end event
