global type dependent from application
end type

event open
    order one
    Open(one)
end event
