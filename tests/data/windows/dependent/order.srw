// Which fields can be used depends on what stands in the one before.
global type order from window
    title = "Order"
    width = 1900, height = 1000
end type

type customer from singlelineedit within order
    x = 40, y = 40, width = 600, height = 80
end type

event modified
    if text = "pen" then other.text = "55"
end event

type other from singlelineedit within order
    x = 40, y = 160, width = 600, height = 80
end type

event modified
    address.enabled = text <> "no"
    if text = "done" then enabled = false
end event

type address from singlelineedit within order
    x = 40, y = 280, width = 600, height = 80
    enabled = false
end type

type check from commandbutton within order
    x = 40, y = 400, width = 600, height = 90
    text = "Check"
end type

event clicked
    enabled = false
    if customer.text = "back" then customer.SetFocus()
    address.enabled = true
end event

type remark from singlelineedit within order
    x = 40, y = 520, width = 600, height = 80
end type

type amount from singlelineedit within order
    x = 40, y = 640, width = 600, height = 80
end type
