// The delivery note of the current row: the customer reads it, remarks something, if need be, and signs.
global type note from window
    title = "Delivery note"
    windowtype = windowresponse
    width = 2100, height = 1700
    gridlet deliveries
end type

event open
    deliveries = message.kernobjectparm
    long row = deliveries.GetRow()
    goods.text = deliveries.GetItemString(row, "customer") + " gets " + deliveries.GetItemString(row, "goods")
end event

type goods from statictext within note
    x = 60, y = 60, width = 1900
end type

type ask_remark from statictext within note
    x = 60, y = 180, width = 1900
    text = "&Anything missing or damaged? Write or type it."
end type

type remark from inkedit within note
    x = 60, y = 260, width = 1960, height = 360
    usemouseforinput = true
end type

type ask_signature from statictext within note
    x = 60, y = 680, width = 1900
    text = "Received in good order:"
end type

type signature from inkpicture within note
    x = 60, y = 760, width = 1960, height = 600
    inkwidth = 70, inkcolor = 8388608
    autoerase = true
end type

type again from commandbutton within note
    x = 60, y = 1420, width = 560
    text = "&Sign again"
end type

event clicked
    signature.resetink()
end event

type done from commandbutton within note
    x = 860, y = 1420, width = 560
    text = "&Received"
    default = true
end type

event clicked
    blob signed
    long row = deliveries.GetRow()
    signature.saveink(signed)
    if Len(signed) = 0 then
        MessageBox("Delivery note", "Please sign first.")
        return
    end if
    deliveries.SetItem(row, "remark", remark.text)
    deliveries.SetItem(row, "signature", String(signed, encodingutf8))
    signature.save("note" + deliveries.GetItemString(row, "number") + ".png", inkpicturepng)
    CloseWithReturn(parent, 1)
end event

type not_now from commandbutton within note
    x = 1460, y = 1420, width = 560
    text = "&Cancel"
    cancel = true
end type

event clicked
    CloseWithReturn(parent, 0)
end event
