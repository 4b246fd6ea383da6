global type wizard from application
end type

event open
    shy one, another
    Open(one)
    Open(another)
    one.goes = true
    if one.Show() = 1 then halt
    Close(another)
    steps it
    Open(it)
end event

event systemerror                          // the program goes on
end event
