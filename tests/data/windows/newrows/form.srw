global type form from window
    title = "Lines"
    x = 1800, y = 20
    width = 2600, height = 2000
    menuname = "m_form"
    string way
    long calls
    boolean follows                                    // list and card lead each other to their row
    string when_asked, when_told                       // what the next itemchange and rowchange do
    string by_timer                                    // and the timer while a key is told
end type

event open
    list.SetTransObject(sqlca)
    card.SetTransObject(sqlca)
    list.ShareData(card)
    list.Retrieve(0)
end event

public subroutine lead (gridlet to, long row)
    to.ScrollToRow(row)
    to.SetColumn("service")
    to.SetFocus()
end subroutine

public subroutine add ()
    long row
    case way
        when "end", "alone"
            lead(list, list.InsertRow(0))
        when "top"
            lead(list, list.InsertRow(1))
        when "before"
            lead(list, list.InsertRow(list.GetRow()))
        when "begun"
            row = list.InsertRow(0)
            list.SetItem(row, "price", 5)
            lead(list, row)
        when "import"
            list.ImportString("~tnew~t5")
            lead(list, list.RowCount())
        when "copy"
            list.RowsCopy(2, 2, mainrows, list, 99, mainrows)
            lead(list, list.RowCount())
        when "card"
            lead(card, card.InsertRow(0))
        when "card of list"
            lead(card, list.InsertRow(0))
        when "instead"
            list.DeleteRow(0)
            list.Update()
            lead(list, list.InsertRow(0))
        when "instead, begun"
            list.DeleteRow(0)
            list.Update()
            row = list.InsertRow(0)
            list.SetItem(row, "price", 5)
            lead(list, row)
    end case
end subroutine

public subroutine work (string what)
    long row = list.GetRow()
    if Left(what, 6) = "asked " then when_asked = Mid(what, 7)
    if Left(what, 5) = "told " then when_told = Mid(what, 6)
    if Left(what, 6) = "timer " then by_timer = Mid(what, 7)
    case what
        when "way alone"
            delete from lines;
            list.Retrieve(0)
        when "others come"
            calls -= 1
            insert into lines (service, price) values ('other', 9);
            list.Retrieve(calls)
        when "yield"
            Yield()                                // runs what was posted
        when "save"
            list.Update()
        when "load"
            list.Retrieve(0)
        when "refresh"
            if list.Update() = 1 then list.Retrieve(0)
        when "refresh and return"
            if list.Update() = 1 then list.Retrieve(0)
            list.ScrollToRow(row)
        when "refresh anew"
            if list.Update() = 1 then list.Retrieve(-1)
        when "refresh card"
            if card.Update() = 1 then card.Retrieve(0)
        when "sort"
            list.SetSort("service desc")
            list.Sort()
        when "sort up"
            list.SetSort("service asc")
            list.Sort()
        when "sort card"
            card.SetSort("price asc")
            card.Sort()
        when "filter"
            list.SetFilter("price < 3")
            list.Filter()
        when "follow"
            card.ScrollToRow(row)
        when "follow each other"
            follows = true
            card.ScrollToRow(row)
        when "insert last"
            list.InsertRow(0)
        when "insert below"
            list.InsertRow(row + 1)
        when "insert above"
            list.InsertRow(row)
        when "share"
            card.ShareDataOff()
            list.ShareData(card)
    end case
end subroutine

event timer
    Timer(0)
    work(by_timer)
    by_timer = ""
end event

public subroutine pressed ()
    if by_timer <> "" then Timer(0.001)
    while by_timer <> ""
        Yield()
    end while
end subroutine

public subroutine asked ()
    string what = when_asked
    when_asked = ""
    if what <> "" then work(what)
end subroutine

public subroutine told ()
    string what = when_told
    when_told = ""
    if what <> "" then work(what)
end subroutine

// All lines, in no order of their own.
public function string stored ()
    string all
    long row
    list.SetFilter("")
    list.Filter()
    list.SetSort("service asc, price asc")
    list.Sort()
    for row = 1 to list.RowCount()
        string service = list.GetItemString(row, "service"), price = list.GetItemString(row, "price")
        if IsNull(service) then service = "-"
        if IsNull(price) then price = "-"
        all += service + " " + price + ", "
    end for
    return all
end function

type list from gridlet within form
    x = 40, y = 40, width = 2400, height = 700
    gridletname = "lines"
end type

event rowchange
    if follows and currentrow > 0 then card.ScrollToRow(currentrow)
    parent.told()
end event

event itemchange
    parent.asked()
end event

event key
    if key <> keyshift then parent.pressed()
end event

type card from gridlet within form
    x = 40, y = 800, width = 1200, height = 600
    gridletname = "line"
end type

event rowchange
    if follows and currentrow > 0 then list.ScrollToRow(currentrow)
    parent.told()
end event

event itemchange
    parent.asked()
end event

event key
    if key <> keyshift then parent.pressed()
end event

type add_line from commandbutton within form
    x = 1300, y = 800, width = 400, height = 90
    text = "Add"
end type

event clicked
    parent.add()
end event

type ask from commandbutton within form
    x = 1300, y = 920, width = 400, height = 90
    text = "Ask"
end type

event clicked
    question it
    Open(it)
    parent.add()
end event

type later from commandbutton within form
    x = 1300, y = 1040, width = 400, height = 90
    text = "Later"
end type

event clicked
    parent.post add()
end event

type beside from commandbutton within form
    x = 1300, y = 1160, width = 400, height = 90
    text = "Beside"
end type

event clicked
    aside it
    Open(it)
    it.owner = parent
end event
