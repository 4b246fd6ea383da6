// All invoices, to be looked through, written and settled.
global type desk from window
    title = "Invoices"
    width = 3500, height = 1800
    invoices ledger
end type

// The list shows the rows that the ledger has, so both change together.
event open
    gridletchild clients
    ledger = message.kernobjectparm
    list.SetTransObject(sqlca)
    if list.GetChild("customer", clients) = 1 then clients.Retrieve()
    ledger.ShareData(list)
    list.ScrollToRow(list.RowCount())
    list.SetFocus()
end event

event size
    list.width = newwidth - 80
    list.height = newheight - 260
    new_one.y = newheight - 180
    settle.y = newheight - 180
    save.y = newheight - 180
end event

event closequery
    if list.ModifiedCount() = 0 then return
    if MessageBox("Invoices", "Save what has changed?", iconquestion, buttonsyesno) = 1 then return 1 - ledger.keep()
end event

type list from gridlet within desk
    x = 40, y = 40, width = 3380, height = 1400
    gridletname = "invoices"
end type

type new_one from commandbutton within desk
    x = 40, y = 1480, width = 500
    text = "&New invoice"
end type

event clicked
    list.SetItem(list.ScrollToRow(list.InsertRow(0)), "number", list.RowCount())
    list.SetColumn("customer")
    list.SetFocus()
end event

type settle from commandbutton within desk
    x = 580, y = 1480, width = 500
    text = "&Paid today"
end type

event clicked
    if list.GetRow() > 0 then list.SetItem(list.GetRow(), "paid", Today())
end event

type save from commandbutton within desk
    x = 1120, y = 1480, width = 500
    text = "&Save"
end type

event clicked
    if list.AcceptText() = 1 then ledger.keep() else list.SetFocus()
end event
