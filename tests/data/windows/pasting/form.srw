// Two rows with an item of each kind.
global type form from window
    title = "Kinds"
    width = 8000, height = 1600
end type

event open
    gridletchild owners
    items.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tBea~r~n19~tBea")
    begin.event clicked()
end event

type items from gridlet within form
    x = 40, y = 40, width = 7900, height = 700
    gridletname = "items"
end type

type log from multilineedit within form
    x = 40, y = 780, width = 7900, height = 400
end type

type begin from commandbutton within form
    x = 40, y = 1200
    text = "&Begin"
end type

event clicked
    items.Reset()
    items.ImportString("1~tnote~t~tAB1234~t12.5~t1234.5~t7~t1949-03-05~t2026-03-05~t10:11:12~t2026-03-05 10:11:12~t~t~to~t1~t19~ty~t1~t1~ti~t12345678")
    items.ImportString("2~tother~tthree~tCD5678~t1~t2~t3~t2026-01-02~t2026-01-02~t09:00:00~t2026-01-02 09:00:00~tplain~tnone~td~t2~t17~tn~t0~t0~to~t987654")
    items.SetItem(1, "lines", "one~r~ntwo")
    items.SetItem(1, "remark", "{\rtf1 \b bold\b0  words}")
    items.SetItem(1, "signed", '@INK@')
end event

type show from commandbutton within form
    x = 700, y = 1200
    text = "&Show"
end type

event clicked
    string refused
    if items.AcceptText() < 0 then refused = items.GetMessageText()
    log.text = refused + items.ExportRowAsJSON(1) + items.ExportRowAsJSON(2)
end event
