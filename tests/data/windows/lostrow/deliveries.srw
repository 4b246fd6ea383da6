global type deliveries from window
    title = "Deliveries"
    menuname = "m_deliveries"
    width = 3000, height = 2400
end type

event open
    lines.SetTransObject(sqlca)
    lines.ShareData(others)
end event

public subroutine begin ()
    delete from lines;
    insert into lines values (1, 'Axle', 'Holm', 'old'), (2, 'Belt', 'Holm', 'old'), (3, 'Valve', 'Holm', 'old'), (4, 'Wheel', 'Holm', 'old');
    lines.Reset()
    lines.Retrieve()
end subroutine

public subroutine refresh ()
    long row = lines.GetRow()
    lines.Retrieve()
    lines.ScrollToRow(row)
end subroutine

// What others have deleted goes.
public subroutine save ()
    long row
    int buffer
    if lines.Update() = 1 then return
    lines.GetUpdateStatus(row, buffer)
    if lines.ReselectRow(row) <> 1 then lines.RowsDiscard(row, row, mainrows)
end subroutine

public subroutine discard (string part)
    long row = lines.Find("part = '" + part + "'", 1, lines.RowCount())
    if row > 0 then others.RowsDiscard(row, row, mainrows)
    delete from lines where part = :part;
end subroutine

public function string stored ()
    string all
    long row
    lines.AcceptText()
    for row = 1 to lines.RowCount()
        all += lines.GetItemString(row, "part") + " " + lines.GetItemString(row, "supplier") + " "
        all += lines.GetItemString(row, "remark") + "|"
    end for
    return all
end function

type lines from gridlet within deliveries
    x = 40, y = 40, width = 2800, height = 900
    gridletname = "lines"
end type

type others from gridlet within deliveries
    x = 40, y = 1000, width = 2800, height = 600
    gridletname = "lines"
end type

type order from singlelineedit within deliveries
    x = 40, y = 1700, width = 800, height = 90
end type

event change
    string what = this.text
    if Left(what, 8) = "discard " then discard(Mid(what, 9))
    case what
        when "begin"
            begin()
        when "refresh"
            refresh()
        when "discard and tell"
            discard("Belt")
            MessageBox("Changed", "Somebody has deleted this line.")
        when "delete"
            delete from lines where part = 'Belt';
        when "delete and refresh"
            delete from lines where part = 'Belt';
            refresh()
        when "tell"
            log.text = stored()
    end case
end event

type log from singlelineedit within deliveries
    x = 40, y = 1850, width = 2000, height = 90
end type

type today from commandbutton within deliveries
    x = 1000, y = 1700, width = 400, height = 90
    text = "Today"
end type

event clicked
    lines.SetItem(lines.GetRow(), "supplier", "Stahl")
    lines.SetFocus()
end event
