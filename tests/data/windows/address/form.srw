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
