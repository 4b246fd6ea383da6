global type form from window
    title = "Details"
    width = 2400, height = 1600
end type

event open
    long id, line
    for id = 1 to 5
        insert into orders values (:id);
        for line = 1 to 3
            insert into lines values (:id, :line, :line);
        end for
    end for
    orders.SetTransObject(sqlca)
    lines.SetTransObject(sqlca)
    orders.Retrieve()
end event

type lines from gridlet within form
    x = 40, y = 40, width = 1800, height = 500
    gridletname = "lines"
end type

type orders from gridlet within form
    x = 40, y = 600, width = 1800, height = 500
    gridletname = "orders"
end type

event rowchange
    lines.Retrieve(GetItemNumber(GetRow(), "id"))
end event

type order from singlelineedit within form
    x = 40, y = 1200, width = 800, height = 90
end type

event change
    long row
    case this.text
        when "add"                                 // another program, above all others
            select max(id) into :row from orders;
            row ++
            insert into orders values (:row);
            insert into lines values (:row, 1, 1);
            row = orders.GetRow()
            orders.Retrieve()
            orders.ScrollToRow(row)
        when "new line"
            lines.ScrollToRow(lines.InsertRow(0))
        when "no lines"
            row = orders.GetItemNumber(orders.GetRow(), "id")
            delete from lines where orders = :row;
            lines.Retrieve(row)
        when "delete"
            row = orders.GetItemNumber(orders.GetRow(), "id")
            delete from orders where id = :row;
            row = orders.GetRow()
            orders.Retrieve()
            orders.ScrollToRow(row)
        when "tell"
            log.text = lines.ExportJson()
    end case
end event

type log from singlelineedit within form
    x = 40, y = 1300, width = 2000, height = 90
end type
