global type form from window
    title = "Walking"
    width = 2400, height = 2200
    menuname = "m_form"
    boolean reloads, leads, steps
end type

event keydown
    if steps and key = keyenter then rows.SetRow(rows.GetRow() + 1)
    if key = keyf8 then rows.Retrieve()
    if key = keyf7 then
        rows.ScrollToRow(rows.InsertRow(0))
        rows.SetColumn("price")
        rows.SetFocus()
    end if
end event

event open
    rows.SetTransObject(sqlca)
    others.SetTransObject(sqlca)
    rows.ShareData(others)
end event

public subroutine begin ()
    long id
    delete from goods;
    for id = 1 to 6
        insert into goods values (:id, :id, 'note', '2026-01-05', 'o');
    end for
    rows.Reset()
    rows.SetFilter("")
    rows.SetSort("id asc")
    rows.Retrieve()
end subroutine

// The records that were there at the beginning.
public function string stored ()
    string result
    long row, column
    rows.SetFilter("")
    rows.Filter()
    rows.SetSort("id asc")
    rows.Sort()
    for row = 1 to rows.RowCount()
        if rows.GetItemNumber(row, "id") > 0 then
            for column = 1 to 5
                result += rows.GetItemString(row, column) + " "
            end for
        end if
    end for
    return result
end function

type rows from gridlet within form
    x = 40, y = 40, width = 1800, height = 900
    gridletname = "rows"
end type

event rowchange
    if not parent.reloads then return
    parent.reloads = false
    if Update() = 1 then Retrieve()
    parent.reloads = true
end event

event itemfocuschanged
    if parent.leads and GetColumnName() = "price" then SetColumn("note")
end event

type order from singlelineedit within form
    x = 40, y = 1000, width = 800, height = 90
end type

event change
    long row
    case this.text
        when "begin"
            parent.begin()
        when "retrieve"
            if rows.Update() < 1 then return
            rows.Retrieve()
        when "refresh"
            if rows.Update() < 1 then return
            row = rows.GetRow()
            rows.Retrieve()
            rows.ScrollToRow(row)
        when "resets"
            if rows.Update() < 1 then return
            row = rows.GetRow()
            rows.Reset()
            rows.Retrieve()
            rows.ScrollToRow(row)
        when "unsaved"
            row = rows.GetRow()
            rows.Retrieve()
            rows.ScrollToRow(row)
        when "save"
            rows.Update()
        when "others add"                          // another program, above all others
            select min(id) into :row from goods;
            if row > 0 then row = 0
            row --
            insert into goods (id) values (:row);
            if rows.Update() < 1 then return
            row = rows.GetRow()
            rows.Retrieve()
            rows.ScrollToRow(row)
        when "others delete", "others delete 4", "others delete 6"
            row = 3
            if this.text <> "others delete" then row = Long(Right(this.text, 1))
            delete from goods where id = :row;
            if rows.Update() < 1 then return
            rows.Retrieve()
        when "by price"
            rows.SetSort("price desc")
            rows.Sort()
        when "by note"
            others.SetSort("note desc, id desc")
            others.Sort()
        when "few"
            rows.SetFilter("id > 3")
            rows.Filter()
        when "others few"
            others.SetFilter("id < 3")
            others.Filter()
        when "without 3"
            rows.SetFilter("id <> 3")
            rows.Filter()
        when "all"
            rows.SetFilter("")
            rows.Filter()
        when "insert"
            rows.InsertRow(1)
        when "delete 2", "delete 3", "delete 4"
            row = rows.Find("id = " + Right(this.text, 1), 1, rows.RowCount())
            if row > 0 then rows.DeleteRow(row)
        when "first"
            rows.SetRow(1)
        when "note"
            rows.SetColumn("note")
        when "reloads"
            reloads = not reloads
        when "steps"
            steps = not steps
        when "button"
            done.visible = not done.visible
        when "leads"
            leads = not leads
        when "form"
            rows.Modify("gridlet style form~nid tab 0~nnote tab 0~nstate tab 0")
        when "tree"
            rows.Create("gridlet style tree~ngroup town~nstring{9} town~nstring{9} note")
            rows.ImportString("Leeds~tone~r~nLeeds~ttwo~r~nYork~tthree")
        when "notes"
            log.text = ""
            for row = 1 to rows.RowCount()
                log.text += rows.GetItemString(row, "note") + " "
            end for
        when "price"
            log.text = rows.GetItemString(1, "price")
        when "here"
            row = rows.GetRow()
            log.text = ""
            if row > 0 then log.text = rows.GetItemString(row, "id") + " " + String(rows.GetColumn())
        when "stored"
            log.text = parent.stored()
    end case
end event

type log from singlelineedit within form
    x = 40, y = 1100, width = 2200, height = 90
end type

type others from gridlet within form
    x = 40, y = 1200, width = 1800, height = 700
    gridletname = "rows"
end type

type amount from singlelineedit within form
    x = 1000, y = 1000, width = 400, height = 90
end type

type done from commandbutton within form
    x = 1500, y = 1000, width = 400, height = 90
    text = "Done", default = true, visible = false
end type

event clicked
    log.text = "done"
end event
