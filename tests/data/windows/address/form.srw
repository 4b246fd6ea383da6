global type form from window
    title = "Address"
    width = 1600, height = 1000
end type

event open
    customer.InsertRow(0)
end event

type customer from gridlet within form
    width = 1500, height = 600, gridletname = "customer"
end type

event losefocus
    told.text = GetItemString(1, "postcode") + " " + GetItemString(1, "phone")
end event

type told from singlelineedit within form
    y = 700, width = 1500, height = 90
end type

type accept from commandbutton within form
    y = 800, width = 300, text = "&Accept"
end type

event clicked
    customer.AcceptText()
end event

type save from commandbutton within form
    x = 350, y = 800, width = 300, text = "&Update"
end type

event clicked
    customer.Update()
end event

type find from commandbutton within form
    x = 700, y = 800, width = 300, text = "&Filter"
end type

event clicked
    customer.Filter()
end event

type remove from commandbutton within form
    x = 1050, y = 800, width = 300, text = "&Delete"
end type

event clicked
    customer.DeleteRow(0)
end event
