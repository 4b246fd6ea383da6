global type jobs from application
end type

event open
    garage frame
    Open(frame)
end event
