global type form from window
    title = "Bills"
    width = 2400, height = 1200
end type

event open
    bills.SetTransObject(sqlca)
    bills.ImportString("1~t17~tLamp~r~n2~t~tChair~r~n3~t999~tDesk")
    bills.ResetUpdate()
end event

type bills from gridlet within form
    x = 40, y = 40, width = 2200, height = 500
    gridletname = "bills"
end type

event itemchange
    log.text = log.text + gto.name + String(row) + "=" + data + " "
end event

event messagetext
    log.text = log.text + text + " "
end event

event dropdown
    gridletchild clients
    GetChild("client", clients)             // their names are shown, so it has its rows
    log.text = log.text + "open " + String(clients.RowCount()) + " "
end event

event closedropdown
    log.text = log.text + "closed "
end event

type log from statictext within form
    x = 40, y = 580, width = 2200, height = 200
end type
