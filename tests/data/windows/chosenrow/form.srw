global type form from window
    title = "Orders"
    width = 2200, height = 1500
end type

public subroutine fill ()
    delete from orders;
    insert into orders values (1, 'one'), (2, 'two'), (3, 'three'), (4, 'four');
    pages.one.orders.Retrieve()
end subroutine

public subroutine store ()
    pages.one.orders.SetItem(pages.one.orders.GetRow(), "name", "x")
end subroutine

public subroutine open_details ()
    details it
    Open(it)
end subroutine

public function string stored ()
    string all
    long row
    for row = 1 to pages.one.orders.RowCount()
        all += pages.one.orders.GetItemString(row, "name") + " "
    end for
    return all
end function

event open
    pages.one.orders.SetTransObject(sqlca)
end event

// Its line says what a timer does.
type order from singlelineedit within form
    x = 40, y = 40, width = 1000, height = 90
end type

event change
    gridlet orders = pages.one.orders
    case this.text
        when "begin"
            pages.SelectTab(1)
            fill()
            orders.SetRow(1)
        when "retrieve"
            orders.Retrieve()
        when "filter"
            orders.SetFilter("id = 1")
            orders.Filter()
            orders.SetFilter("")
            orders.Filter()
        when "sort"
            orders.SetSort("id desc")
            orders.Sort()
            orders.SetSort("id asc")
            orders.Sort()
        when "import"
            orders.Reset()
            orders.ImportString("1~tone~r~n2~ttwo~r~n3~tthree~r~n4~tfour")
        when "lead"
            orders.Retrieve()
            orders.SetRow(2)
        when "third"
            orders.SetRow(3)
        when "gone"
            delete from orders where id = 3;
            orders.Retrieve()
        when "tell"
            log.text = stored()
    end case
end event

type log from singlelineedit within form
    x = 40, y = 160, width = 1000, height = 90
end type

type save from commandbutton within form
    x = 1100, y = 40, width = 400, height = 90
    text = "Save"
end type

event clicked
    parent.store()
end event

type more from commandbutton within form
    x = 1100, y = 160, width = 400, height = 90
    text = "More"
end type

event clicked
    parent.open_details()
end event

type next from commandbutton within form
    x = 1600, y = 40, width = 400, height = 90
    text = "Next"
end type

event clicked
    pages.one.orders.SetRow(pages.one.orders.GetRow() + 1)
end event

type refresh from commandbutton within form
    x = 1600, y = 160, width = 400, height = 90
    text = "Refresh"
end type

event clicked
    pages.one.orders.Retrieve()
end event

type pages from tab within form
    x = 40, y = 300, width = 2000, height = 1000
end type

type one from userobject within pages
    text = "Order"
end type

type orders from gridlet within one
    x = 40, y = 40, width = 1800, height = 600
    gridletname = "orders"
end type

event key
    if key = keyf9 then open_details()
end event

type remark from singlelineedit within one
    x = 40, y = 700, width = 1000, height = 90
end type

type two from userobject within pages
    text = "Notes"
end type

type note from singlelineedit within two
    x = 40, y = 40, width = 1000, height = 90
end type
