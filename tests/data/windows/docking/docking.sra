global type docking from application
end type

event open
    studio frame
    Open(frame)
end event
