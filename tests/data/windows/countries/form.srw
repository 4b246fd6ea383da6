// Everything where people type a number or a date. What programs get of it is told below.
global type form from window
    title = "Goods"
    width = 3000, height = 1500
end type

event open
    gridletchild makers
    goods.GetChild("maker", makers)
    makers.ImportString("7~tAda~r~n8~tBob")
    goods.ImportString("1~t~t~t~t~tp~t8")
    goods.SelectRow(1, true)
end event

type price from editmask within form
    x = 40, y = 40, width = 600, height = 90
    maskdatatype = masknumeric
    mask = "#,##0.00"
end type

type due from editmask within form
    x = 700, y = 40, width = 600, height = 90
    maskdatatype = maskdate
end type

type weight from singlelineedit within form
    x = 1360, y = 40, width = 600, height = 90
end type

type sold from datepicker within form
    x = 2020, y = 40, width = 600, height = 90
end type

type goods from gridlet within form
    x = 40, y = 200, width = 2600, height = 500
    gridletname = "goods"
    string told
end type

event itemchange
    told = told + gto.name + "=" + data + " "
end event

type log from multilineedit within form
    x = 40, y = 740, width = 2600, height = 400
end type

type paste from commandbutton within form
    x = 700, y = 1200
    text = "&Paste"
end type

event clicked
    log.text = String(goods.ImportClipboard()) + goods.GetMessageText() + "~r~n" + goods.ExportJson()
end event

type save from commandbutton within form
    x = 40, y = 1200
    text = "&Save"
end type

event clicked
    decimal{2} its_price
    date its_due
    string statement
    price.GetData(its_price)
    due.GetData(its_due)
    goods.AcceptText()
    statement = "set price = " + String(its_price) + ", due = '" + String(its_due) + "', weight = " + String(Dec(weight.text)) + ", sold = '" + String(Date(sold.value)) + "'"
    goods.SaveAs("goods.csv", savecsv, true)
    log.text = statement + "~r~n" + goods.told + "~r~n" + goods.ExportJson()
end event
