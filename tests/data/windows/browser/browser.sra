global type browser from application
end type

event open
    viewer it
    OpenWithParm(it, "$ADDRESS")
end event
