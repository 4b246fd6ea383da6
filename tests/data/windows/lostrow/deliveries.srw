global type deliveries from window
    title = "Deliveries"
    menuname = "m_deliveries"
    width = 3000, height = 2400
    string deed, meanwhile
end type

event open
    lines.SetTransObject(sqlca)
    lines.ShareData(others)
end event

public subroutine begin ()
    delete from lines;
    insert into lines values (1, 'Axle', 'Holm', 'old'), (2, 'Belt', 'Holm', 'old'), (3, 'Valve', 'Holm', 'old'), (4, 'Wheel', 'Holm', 'old');
    lines.Reset()
    lines.SetSort("id asc")
    lines.SetFilter("")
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

public subroutine happen ()
    order.text = meanwhile
    order.text = ""
end subroutine

// A command that first asks, and then does its deed with that row or, for 0, with the current one.
public subroutine command (long row)
    supplier it
    if row = 0 and Pos(deed, "before") > 0 then row = lines.GetRow()
    if row > lines.RowCount() then return
    if Pos(deed, "window") > 0 then
        Open(it)
    elseif Pos(deed, "yield") > 0 then
        this.post happen()
        Yield()
    else
        MessageBox("Command", "Sure?")
    end if
    if Pos(deed, "behind") > 0 then row = lines.GetRow()
    case Left(deed, 3)
        when "del"
            lines.DeleteRow(row)
        when "dis"
            lines.RowsDiscard(row, row, mainrows)
        when "set"
            lines.SetItem(row, "supplier", "Stahl")
            lines.SetItem(row, "supplier", "Stark")
        when "sea"
            lines.ScrollToRow(row)
            lines.SetItem(lines.GetRow(), "supplier", "Stark")
        when "emp"
            while lines.RowCount() > 0
                lines.DeleteRow(lines.GetRow() * Sign(row))
            end while
        when "rea"
            log.text = lines.GetItemString(row, "part")
        when "all"
            for row = 1 to lines.RowCount()
                lines.SetItem(row, "supplier", lines.GetItemString(row, "supplier") + "!")
            end for
    end case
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

event doubleclicked
    if deed <> "" then parent.command(row)
end event

type others from gridlet within deliveries
    x = 40, y = 1000, width = 2800, height = 600
    gridletname = "lines"
end type

type order from singlelineedit within deliveries
    x = 40, y = 1700, width = 800, height = 90
end type

event change
    string what = this.text
    if Left(what, 8) = "discard " and what <> "discard and refresh" then discard(Mid(what, 9))
    if Left(what, 8) = "command " then deed = Mid(what, 9)
    if Left(what, 10) = "meanwhile " then meanwhile = Mid(what, 11)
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
        when "delete above and refresh"
            lines.Update()
            delete from lines where part = 'Axle';
            refresh()
        when "add and refresh"
            lines.Update()
            insert into lines values (0, 'Anchor', 'Holm', 'old');
            refresh()
        when "retrieve"
            lines.Update()
            lines.Retrieve()
        when "discard and refresh"
            discard("Belt")
            refresh()
        when "insert"
            others.InsertRow(1)
            others.SetItem(1, "part", "Anchor")
            others.SetItem(1, "supplier", "Holm")
            others.SetItem(1, "remark", "old")
        when "hide Belt"
            lines.SetFilter("part <> 'Belt'")
            lines.Filter()
        when "show all"
            lines.SetFilter("")
            lines.Filter()
            lines.Sort()
        when "sort"
            lines.SetSort("part desc")
            lines.Sort()
        when "tell"
            log.text = stored()
    end case
end event

type log from singlelineedit within deliveries
    x = 40, y = 1850, width = 2000, height = 90
end type

type today from commandbutton within deliveries
    x = 1000, y = 1700, width = 400, height = 90
    text = "Toda&y"
end type

event clicked
    lines.SetItem(lines.GetRow(), "supplier", "Stahl")
    lines.SetFocus()
end event
