// Whatever has columns, levels or days begins at the right.
global type form from window
    title = "Read from the right"
    width = 2900, height = 2100
    menuname = "m_form"
    righttoleft = true
end type

event open
    long top
    orders.addcolumn("Customer", left, 600)
    orders.addcolumn("Amount", right, 300)
    orders.additem("Ada", 0)
    orders.additem("Grace", 0)
    top = plants.insertitemlast(0, "Trees", 0)
    plants.insertitemlast(top, "Oak", 0)
    plants.insertitemlast(top, "Elm", 0)
    plants.insertitemlast(0, "Herbs", 0)
    plants.insertitemlast(plants.insertitemlast(0, "Seeds", 0), "Rye", 0)
    plants.expandall(top)
    month.settoday(Date("2026-12-29"))
    month.setselecteddate(Date("2026-12-24"))
    day.value = DateTime(Date("2026-12-24"), Time("00:00:00"))
end event

type bar from ribbonbar within form
    width = 2870
end type

event constructor
    long panel
    panel = this.insertpanellast(this.insertcategorylast("Home"), "Orders")
    this.insertlargebuttonlast(panel, "New", "", "New!")
    this.insertsmallbuttonlast(panel, "Save", "", "Save!")
    this.insertcomboboxlast(panel, "Town")
end event

type orders from listview within form
    x = 30, y = 520, width = 1100, height = 500
    view = listviewreport
end type

type plants from treeview within form
    x = 1200, y = 520, width = 700, height = 500
    hasbuttons = true, haslines = true, linesatroot = true
end type

type goods from gridlet within form
    x = 1950, y = 520, width = 880, height = 500
end type

event constructor
    this.Create("string{9} name width 90~nlong number~ndate sold width 90")
    this.ImportString("Tea~t12~t2026-12-24~r~nInk~t7~t2026-12-29")
end event

type towns from gridlet within form
    x = 1950, y = 1060, width = 880, height = 500
end type

event constructor
    this.Create("gridlet style tree~ngroup town~nstring{9} town~nstring{1} sold values 'a' = 'Tea', 'b' = 'Ink' edit radio")
    this.ImportString("Leeds~ta~r~nYork~tb")
    this.GroupCalc()
    this.Collapse(2, 1)
end event

type month from monthcalendar within form
    x = 30, y = 1060
end type

type day from datepicker within form
    x = 1200, y = 1060, width = 700
end type
