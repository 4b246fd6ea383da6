global type books from application
end type

event connectionbegin
    return connectprivilege
end event

event systemerror
end event
