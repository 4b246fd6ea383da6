// A server and its client. One serves: ./run examples/orders
// The others ask it: ./run examples/orders Ada
global type orders from application
end type

global connectionlistener door

event open
    if commandline <> "" then
        order(commandline)
        return
    end if
    door = create connectionlistener
    door.drivernameset("NamedPipes")
    door.applicationnameset("orders")
    if door.startlistening() <> 0 then MessageBox("Orders", door.drivererrorstrget())
end event

// Each client has a session of its own, where this runs first.
event connectionbegin
    if userid = "" then return noconnectprivilege
    return connectprivilege
end event

public subroutine order (string guest)
    connection kitchen
    menu_card card
    kitchen = create connection
    kitchen.drivernameset("NamedPipes")
    kitchen.applicationnameset("orders")
    kitchen.useridset(guest)
    if kitchen.connecttoserver() = 0 then kitchen.createinstance(card)
    if not IsValid(card) then
        MessageBox("Orders", kitchen.drivererrorstrget())
        return
    end if
    MessageBox(guest, "Tea for two is " + String(card.price("tea", 2), "#,##0.00"))
    kitchen.disconnectserver()
end subroutine
