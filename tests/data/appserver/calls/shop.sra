global type shop from application
end type

// Who comes by a component's name alone has no name.
event connectionbegin
    if userid = "thief" or (userid = "ada" and password <> "secret") then return noconnectprivilege
    return connectprivilege
end event
