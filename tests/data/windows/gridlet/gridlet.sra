global type gridlet_test from application
end type

event open
    form it
    Open(it)
end event
