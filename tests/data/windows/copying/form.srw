// Rows that are copied, and what comes back of them.
global type form from window
    title = "Bills"
    width = 3000, height = 1500
end type

event open
    bills.ImportString("1~t1949-03-05~t0.1234~t2026-03-05~t2026-02-01~t1234.5~r~n2")
end event

type bills from gridlet within form
    x = 40, y = 40, width = 2900, height = 700
    gridletname = "rows"
end type

type log from multilineedit within form
    x = 40, y = 780, width = 2900, height = 400
end type

type mark from commandbutton within form
    x = 40, y = 1200
    text = "&Mark"
end type

event clicked
    bills.SelectRow(1, not bills.IsSelected(1))
end event

type import from commandbutton within form
    x = 700, y = 1200
    text = "&Import"
end type

event clicked
    log.text = String(bills.ImportClipboard()) + bills.GetMessageText()
end event

type file from commandbutton within form
    x = 2020, y = 1200
    text = "&File"
end type

event clicked
    log.text = String(bills.ImportFile(""))
end event

type show from commandbutton within form
    x = 1360, y = 1200
    text = "&Show"
end type

event clicked
    bills.AcceptText()
    log.text = bills.ExportJson()
end event
