global type form from window
    title = "Orders"
    width = 4300, height = 1500
    string told
end type

public subroutine tell (string what)
    told = told + what + " "
    log.text = told
end subroutine

event open
    orders.ImportString("1~tAda~t2026-01-05~t12.50~to~t0~tr~tAB1234~r~n" +
                        "2~tBob~t2026-02-11~t1999.00~tp~t1~ts~tCD0001~r~n" +
                        "3~tCleo~t2026-02-28~t7~tl~t0~tr~tEF4711")
    orders.ResetUpdate()
end event

event closequery
    changed = orders.ModifiedCount()
end event

type orders from gridlet within form
    x = 40, y = 40, width = 4150, height = 900
    gridletname = "orders"
end type

event key
    if KeyDown(120) then tell("accepted" + String(this.AcceptText()))
end event

event itemchange
    tell(gto.name + String(row) + "=" + data)
    if data = "refused" then return 1
end event

event rowchange
    tell("row" + String(currentrow))
end event

event clicked
    tell("click" + GetObjectAtPointer())
end event

event tabout
    tell("out")
end event

event losefocus
    tell("left")
end event

type log from statictext within form
    x = 40, y = 980, width = 4100, height = 200
end type

type save from commandbutton within form
    x = 40, y = 1220
    text = "&Save"
end type

event clicked
    told = ""
    tell("accepted" + String(orders.AcceptText()) + " changed" + String(orders.ModifiedCount()))
end event
