global type bookings from application
end type

event connectionbegin
    return connectprivilege
end event
