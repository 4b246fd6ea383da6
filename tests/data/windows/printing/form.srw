// Prints a list, shapes, a picture and its own window. What goes wrong stands in the title.
global type form from window
    title = "Printing"
    width = 2000, height = 1200
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    title = title + "; " + what + " gives " + String(got) + ", not " + String(wanted)
end subroutine

type pages from commandbutton within form
    x = 40, y = 40
    text = "Pages"
end type

event clicked
    long job, line, before
    job = PrintOpen("List")
    for line = 1 to 100
        parent.is("line", Print(job, "Row " + String(line)), 1)
    end for
    parent.is("page", PrintPage(job), 1)
    parent.is("y", PrintY(job), 0)
    parent.is("font", PrintDefineFont(job, 1, "Arial", -24, 700, fontvariable, fontswiss, false, false), 1)
    parent.is("no font", PrintSetFont(job, 2), -1)
    if PrintSetFont(job, 1) < 120 then parent.title = "low font"
    parent.is("text", PrintText(job, "Invoice", 878, 768), 878 + PrintWidth(job, "Invoice"))
    before = PrintX(job)
    parent.is("tab", Print(job, 2000, "right", 2500), 1)
    parent.is("x", PrintX(job), 2500)
    parent.is("rectangle", PrintRect(job, 439, 384, 439, 384, 4), 1)
    parent.is("oval", PrintOval(job, 439, 384, 439, 384, 4), 1)
    parent.is("round rectangle", PrintRoundRect(job, 439, 384, 439, 384, 40, 40, 4), 1)
    parent.is("line", PrintLine(job, 0, 1000, 878, 1000, 4), 1)
    parent.is("picture", PrintBitmap(job, "Save!", 0, 1100, 200, 200), 1)
    parent.is("missing picture", PrintBitmap(job, "no such file.png", 0, 0, 0, 0), -1)
    parent.is("window", parent.Print(job, 439, 1536), 1)
    parent.is("screen", PrintScreen(job, 0, 2600, 2000, 1000), 1)
    parent.is("bytes among pages", PrintSend(job, "x"), -1)
    parent.is("close", PrintClose(job), 1)
    parent.is("closed", PrintClose(job), -1)
end event

type bytes from commandbutton within form
    x = 40, y = 160
    text = "Bytes"
end type

event clicked
    long job
    job = PrintOpen("Label")
    parent.is("bytes", PrintSend(job, Char(27) + "@é"), 1)
    parent.is("page among bytes", Print(job, "x"), -1)
    parent.is("close", PrintClose(job), 1)
    job = PrintOpen("Never")
    parent.is("lost line", Print(job, "lost"), 1)
    parent.is("cancel", PrintCancel(job), 1)
end event

type guests from commandbutton within form
    x = 600, y = 40
    text = "Guests"
end type

event clicked
    long job, row
    datastore store
    store = create datastore
    store.Create("string name~nheader 30~ntext title 'Guests' x 0 y 0~nend header~n" +
                 "detail 20~nname x 10~nend detail")
    for row = 1 to 3
        store.InsertRow(0)
        store.SetItem(row, "name", "Ada" + String(row))
    end for
    parent.is("print", store.Print(), 1)
    job = PrintOpen("Both")
    parent.is("before", Print(job, "Before"), 1)
    parent.is("gridlet", PrintGridlet(job, store), 1)
    parent.is("after", Print(job, "After"), 1)
    parent.is("close", PrintClose(job), 1)
end event

// The job ends, or gets another page, between two pages of the Gridlet.
type interrupting from datastore
    long job
    string how
end type

event printpage
    if pagenumber <> 2 then return 0
    case how
        when "cancel"
            PrintCancel(job)
        when "close"
            PrintClose(job)
        when "page"
            Print(job, "Between")
            PrintPage(job)
    end case
    return 0
end event

type interrupted from commandbutton within form
    x = 600, y = 280
    text = "Interrupted"
end type

event clicked
    long row, way
    string ways[] = {"cancel", "close", "page"}
    long printed[] = {-1, -1, 1}, closed[] = {-1, -1, 1}
    interrupting store = create interrupting
    store.Create("string name~ndetail 400~nname x 10~nend detail")
    for row = 1 to 6
        store.InsertRow(0)
        store.SetItem(row, "name", "Ada" + String(row))
    end for
    for way = 1 to 3
        store.how = ways[way]
        store.job = PrintOpen(store.how)
        parent.is(store.how, PrintGridlet(store.job, store), printed[way])
        parent.is("closing after " + store.how, PrintClose(store.job), closed[way])
    end for
end event

type thousands from commandbutton within form
    x = 600, y = 160
    text = "Thousands"
end type

event clicked
    long row
    datastore store
    store = create datastore
    store.Create("string name~nlong number")
    for row = 1 to 60000
        store.InsertRow(0)
        store.SetItem(row, "number", row)
    end for
    parent.is("cancelled", store.Print(), -1)
end event

type nowhere from commandbutton within form
    x = 40, y = 280
    text = "Nowhere"
end type

event clicked
    parent.is("no printer", PrintOpen("List"), -1)
    parent.is("unknown printer", PrintSetPrinter("other"), -1)
end event

type full from commandbutton within form
    x = 40, y = 400
    text = "Full"
end type

event clicked
    long job, line
    job = PrintOpen("List")
    for line = 1 to 1000
        Print(job, "Row " + String(line))
    end for
    parent.is("full disk", PrintClose(job), -1)
end event

type asked from commandbutton within form
    x = 1500, y = 40
    text = "Asked"
end type

event clicked
    long job
    job = PrintOpen("Asked", true)
    parent.is("corner", PrintText(job, "Corner", 0, 0), PrintWidth(job, "Corner"))
    parent.is("close", PrintClose(job), 1)
end event
