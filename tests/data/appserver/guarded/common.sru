// What several programs have in common.
global type common from application
end type

event connectionbegin
    if userid = "thief" then return noconnectprivilege
    return connectprivilege
end event
