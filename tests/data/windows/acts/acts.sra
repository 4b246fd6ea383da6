// Each script tells that it runs, whatever has brought it about.
global type acts from application
end type

event open
    desk it
    Open(it)
end event
