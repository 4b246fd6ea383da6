global type browserplaces from application
end type

event open
    desk it
    OpenWithParm(it, "$ADDRESS")
end event
