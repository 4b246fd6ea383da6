global type elements from application
end type

event open
    w_order it
    Open(it)
end event
