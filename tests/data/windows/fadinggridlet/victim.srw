global type victim from window
    title = "Victim"
    width = 4300, height = 900
    windowtype = windowresponse
    string its_event, its_way, mistakes
    transaction books
end type

public subroutine now (string what)
    if what <> its_event then return
    its_event = ""
    fadinggridlet.happened++
    case its_way
        when "close"
            Close(this)
        when "destroy window"
            destroy this
        when "destroy gridlet"
            destroy orders
        when "disconnect"
            disconnect using books;
        when "destroy transaction"
            destroy books
        when "reset"
            orders.Reset()
        when "create"
            orders.Create("long other", mistakes)
        when "modify"
            orders.Modify("id width 60")
        when "hide"
            orders.visible = false
    end case
end subroutine

event open
    long i
    string what = Left(message.stringparm, Pos(message.stringparm, "/") - 1)
    its_way = Mid(message.stringparm, Pos(message.stringparm, "/") + 1)
    books = create transaction
    books.connecttext = ":memory:"
    connect using books;
    execute immediate "create table orders (id integer primary key, customer text, ordered date, amount numeric(9, 2), " +
                      "state text, urgent integer, way text, code text, client integer)" using books;
    if Pos("expanding expanded collapsing collapsed treenodeselecting treenodeselected button", Left(what, 6)) > 0 then orders.gridletname = "tree"
    orders.SetTransObject(books)
    for i = 1 to 40
        orders.SetItem(orders.InsertRow(0), "id", i)
    end for
    if orders.gridletname = "orders" then
        orders.Update()
        orders.Retrieve()
    end if
    its_event = what
end event

type orders from gridlet within victim
    width = 4200, height = 600
    gridletname = "orders"
end type

event clicked
    now("clicked")
end event

event doubleclicked
    now("doubleclicked")
end event

event lbuttonup
    now("lbuttonup")
end event

event mousemove
    now("mousemove")
end event

event rbuttondown
    now("rbuttondown")
end event

event rbuttonup
    now("rbuttonup")
end event

event rbuttondblclk
    now("rbuttondblclk")
end event

event buttonclicking
    now("buttonclicking")
end event

event buttonclicked
    now("buttonclicked")
end event

event dragenter
    now("dragenter")
end event

event dragwithin
    now("dragwithin")
end event

event dragdrop
    now("dragdrop")
end event

event dragleave
    now("dragleave")
end event

event getfocus
    now("getfocus")
end event

event losefocus
    now("losefocus")
end event

event key
    now("key")
end event

event escape
    now("escape")
end event

event processenter
    now("processenter")
end event

event tabout
    now("tabout")
end event

event backtabout
    now("backtabout")
end event

event tabupout
    now("tabupout")
end event

event tabdownout
    now("tabdownout")
end event

event scrollhome
    now("scrollhome")
end event

event scrollend
    now("scrollend")
end event

event scrolllinehome
    now("scrolllinehome")
end event

event scrolllineend
    now("scrolllineend")
end event

event changing
    now("changing")
end event

event itemchange
    now("itemchange")
end event

event itemfocuschanged
    now("itemfocuschanged")
end event

event itemvalidationerror
    now("itemvalidationerror")
end event

event messagetext
    now("messagetext")
end event

event rowchanging
    now("rowchanging")
end event

event rowchange
    now("rowchange")
end event

event vscroll
    now("vscroll")
end event

event hscroll
    now("hscroll")
end event

event dropdown
    now("dropdown")
end event

event closedropdown
    now("closedropdown")
end event

event resize
    now("resize")
end event

event expanding
    now("expanding")
end event

event expanded
    now("expanded")
end event

event collapsing
    now("collapsing")
end event

event collapsed
    now("collapsed")
end event

event treenodeselecting
    now("treenodeselecting")
end event

event treenodeselected
    now("treenodeselected")
end event

event retrievestart
    now("retrievestart")
end event

event retrieverow
    now("retrieverow")
end event

event retrieveend
    now("retrieveend")
end event

event sql
    now("sql")
end event

event updatestart
    now("updatestart")
end event

event updateend
    now("updateend")
end event

event dberror
    now("dberror")
end event


type carried from statictext within victim
    x = 500, y = 640
    text = "Carried"
    dragauto = true
end type

type other from commandbutton within victim
    y = 640
    text = "Other"
end type

// While no message of the Gridlet's own is being answered.
event clicked
    if its_event = "scrolled" then
        its_event = "vscroll"
        orders.ScrollToRow(40)
    elseif Pos("retrievestart retrieverow retrieveend sql updatestart updateend dberror", its_event) > 0 then
        try
            orders.Retrieve()
            orders.SetItem(1, "amount", 7)
            orders.Update()
            orders.SetSQLSelect("select nothing")
            orders.Retrieve()
        catch (runtimeerror gone)
            // What was destroyed can't be asked.
        end try
    end if
end event
