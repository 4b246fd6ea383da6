global type form from window
    title = "Holding"
    width = 2900, height = 2300
end type

type line from singlelineedit within form
    x = 40, y = 40, width = 900, height = 90
    text = "Alpha beta gamma"
end type

type lines from multilineedit within form
    x = 40, y = 160, width = 900, height = 300
    text = "Alpha beta gamma"
end type

type letter from richtextedit within form
    x = 40, y = 500, width = 900, height = 300
end type

event constructor
    this.ReplaceText("Alpha beta gamma")
end event

type town from dropdownlistbox within form
    x = 40, y = 840, width = 900, height = 400
    allowediting = true
    text = "Alpha beta gamma"
end type

type code from editmask within form
    x = 40, y = 960, width = 900, height = 90
    maskdatatype = maskstring, mask = "XXXXXXXXXX"
    text = "ABCDEFGHIJ"
end type

type names from listbox within form
    x = 1000, y = 40, width = 800, height = 420
    extendedselection = true
    item = {"Ada", "Bea", "Cleo", "Dora", "Eva", "Fay", "Gwen", "Hope", "Ida", "Joan", "Kate", "Lena"}
end type

type orders from listview within form
    x = 1000, y = 500, width = 800, height = 400
    view = listviewreport
end type

event constructor
    int i
    this.addcolumn("Customer", left, 400)
    this.addcolumn("Amount", right, 300)
    for i = 1 to 20
        this.additem("Ada", 0)
    end for
end event

type icons from listview within form
    x = 1000, y = 940, width = 800, height = 400
    view = listviewlargeicon
end type

event constructor
    this.additem("Ada", 0)
    this.additem("Bea", 0)
end event

type goods from gridlet within form
    x = 1850, y = 40, width = 900, height = 420
    vscrollbar = true
end type

event constructor
    int i
    this.Create("string{12} name width 90~nlong number")
    for i = 1 to 30
        this.ImportString("Darjeeling~t12")
    end for
end event

type track from htrackbar within form
    x = 1850, y = 500, width = 900, height = 150
    maximum = 100
end type

type scroll from hscrollbar within form
    x = 1850, y = 700, width = 900, height = 80
    maximum = 100
end type

type month from monthcalendar within form
    x = 1850, y = 820, width = 900, height = 700
    maximumselectioncount = 20
end type

event constructor
    this.settoday(Date("2026-12-29"))
    this.setselecteddate(Date("2026-12-24"))
end event

type press from checkbox within form
    x = 40, y = 1100, width = 900, height = 90
    text = "Paid"
end type

type bar from ribbonbar within form
    y = 1560, width = 2800
end type

event constructor
    ribboncomboboxitem place
    place = create ribboncomboboxitem
    place.allowedit = true
    place.text = "Alpha beta gamma"
    insertcomboboxlast(insertpanellast(insertcategorylast("Home"), "Order"), place)
end event
