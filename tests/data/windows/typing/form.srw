global type form from window
    title = "Typing"
    width = 3400, height = 3100
    menuname = "m_form"
    string saved
    boolean inserts, rounds, closes, yields, refuses, keeps, overrules
    string keys, place
end type

event keydown
    if key = keyf8 then keys += "F8 "
    if key = keyf7 then
        rows.Update()
        log.text = stored()
    end if
    if key = keyf9 then
        dragobject there
        there = GetFocus()
        line.SetFocus()
        rows.Update()
        rows.Retrieve(0)
        there.SetFocus()
    end if
end event

event open
    gridletchild owners
    rows.SetTransObject(sqlca)
    others.SetTransObject(sqlca)
    rows.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea~r~n20~tBea Lee")
    rows.ShareData(others)
    others.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea~r~n20~tBea Lee")
end event

event closequery
    if refuses and order.text <> "unasked" and rows.Update() <> 1 then return 1
end event

public subroutine begin ()
    delete from goods;
    insert into goods values (1, 50, 6, 7, '10:00:00', '2026-01-05', '2026-01-05 10:00:00', 'note', 'AB1234', 'first', 'o', 17);
    insert into goods values (2, 7, 8, 9, '11:00:00', '2026-02-05', '2026-02-05 11:00:00', 'other', 'CD5678', 'second', 'd', 18);
    insert into goods values (3, 90, 1, 2, '12:00:00', '2026-03-05', '2026-03-05 12:00:00', 'last', 'EF9012', 'third', 'o', 17);
    rows.Reset()
    rows.SetFilter("")
    rows.SetSort("id asc")
    rows.Retrieve(0)
    rows.SetRow(2)
    others.SetRow(2)
end subroutine

// Of the row that people type into, wherever it is.
public function string stored ()
    long row
    row = rows.Find("id = 2", 1, rows.RowCount())
    if row = 0 then return "gone"
    return rows.ExportRowAsJSON(row)
end function

public subroutine hide_row ()
    rows.SetFilter("id <> 2")
    rows.Filter()
end subroutine

public function string prices ()
    string result
    long row
    for row = 1 to rows.RowCount()
        result += String(rows.GetItemDecimal(row, "price")) + " "
    end for
    for row = 1 to rows.FilteredCount()
        result += "(" + String(rows.GetItemDecimal(row, "price", filteredrows)) + ") "
    end for
    return result
end function

type rows from gridlet within form
    x = 40, y = 40, width = 3200, height = 500
    gridletname = "rows"
end type

event itemchange
    if closes then
        Close(parent)
        return
    end if
    if yields then Yield()
    if (refuses or keeps) and Left(data, 3) = "888" then
        keys += data + " "
        if keeps then return 2
        return 1
    end if
    if inserts then InsertRow(1)
    if rounds then
        SetItem(row, "price", Round(Dec(data), 0))
        return 2
    end if
end event

event itemvalidationerror
    if keeps then return 2
end event

event rowchange
    if yields then Yield()
end event

event getfocus
    place = "in rows"
end event

event losefocus
    place = "elsewhere"
end event

type order from singlelineedit within form
    x = 40, y = 600, width = 1000, height = 90
end type

event change
    blob report
    long row
    case this.text
        when "begin"
            parent.begin()
        when "clear"
            rows.Reset()
        when "accept"
            rows.AcceptText()
        when "empties"
            rows.SetText("")
        when "others set"
            rows.SetItem(2, "price", 5)
        when "save"
            rows.Update()
        when "others store"                        // another program
            update goods set price = 5, note = 'Theirs' where id = 2;
        when "refresh"                             // as a timer does it
            rows.Update()
            row = rows.GetRow()
            rows.Retrieve(0)
            rows.ScrollToRow(row)
        when "reselect"
            rows.AcceptText()
            rows.ReselectRow(rows.GetRow())
        when "unsaved"
            rows.AcceptText()
            row = rows.GetRow()
            rows.Retrieve(0)
            rows.ScrollToRow(row)
        when "types elsewhere"                     // as from a scanner
            rows.AcceptText()
            rows.SetColumn("note")
            rows.SetText("Typed by a script")
            rows.AcceptText()
            rows.SetColumn("price")
        when "modify"
            rows.Modify("note width 120~nprice label 'Cost'")
        when "import"
            if rows.Find("id = 9", 1, rows.RowCount()) = 0 then rows.ImportString("9~t5~t5")
        when "shifts"                              // others have added a row
            delete from goods where id = 0;
            insert into goods (id) values (0);
            rows.Update()
            row = rows.GetRow()
            rows.Retrieve(0)
            rows.ScrollToRow(row)
        when "state"                               // as from a server
            rows.GetFullState(report)
            rows.SetFullState(report)
        when "hides, message"
            rows.SetFilter("id <> 2")
            rows.Filter()
            MessageBox("Well", "Well?")
        when "loses"
            delete from goods where id = 2;
            rows.Retrieve(0)
            rows.ScrollToRow(2)
        when "other loads"
            rows.AcceptText()
            others.Update()
            others.Retrieve(0)
        when "hides it"
            rows.SetFilter("id <> 2")
            rows.Filter()
        when "disable it"
            rows.enabled = false
            rows.enabled = true
        when "hide it"
            rows.Hide()
            rows.Show()
        when "sort"
            rows.SetSort("price desc")
            rows.Sort()
        when "filter"
            rows.Filter()
        when "export"
            rows.GetFullState(report)
        when "other sort"
            others.SetSort("note desc")
            others.Sort()
        when "other filter"
            others.SetFilter("id <> 1")
            others.Filter()
        when "other item"
            if others.RowCount() > 1 then others.SetItem(2, "note", others.GetItemString(2, "note"))
        when "insert above"
            rows.InsertRow(1)
        when "delete above"
            if rows.RowCount() < 3 then return
            if rows.GetItemNumber(1, "id") <> 2 then rows.DeleteRow(1)
        when "other inserts"
            others.InsertRow(1)
        when "other deletes"
            if rows.RowCount() < 3 then return
            if others.GetItemNumber(1, "id") <> 2 then others.DeleteRow(1)
        when "move"
            rows.RowsMove(1, 1, mainrows, rows, 9, mainrows)
        when "other moves"
            others.RowsMove(2, 2, mainrows, others, 1, mainrows)
        when "long work"
            for row = 1 to 40
                Yield()
            end for
        when "yields"
            yields = not yields
        when "itemchange inserts"
            inserts = not inserts
        when "itemchange refuses"
            refuses = true
        when "button overrules"
            overrules = true
        when "itemchange keeps"
            keeps = not keeps
        when "itemchange closes"
            closes = true
        when "keys"
            log.text = keys
        when "count"
            log.text = String(rows.ModifiedCount()) + String(others.ModifiedCount())
        when "other saves"
            log.text = String(others.Update()) + rows.GetColumnName()
        when "other hides"
            others.SetFilter("id <> 2")
            others.Filter()
        when "other deletes it"
            others.DeleteRow(2)
        when "prices"
            log.text = parent.prices()
        when "itemchange rounds"
            rounds = not rounds
        when "writes"                              // into all fields
            line.text = line.text + "+"
            lines.text = lines.text + "+"
            town.text = town.text + "+"
            number.text = "77"
            on.text = "2027-11-12"
            began.text = "10:11"
            parent.text.SelectTextAll()
            parent.text.ReplaceText("Dear customer")
        when "replaces"                            // where people write
            line.ReplaceText("+")
            lines.ReplaceText("+")
            town.ReplaceText("+")
            number.ReplaceText("7")
            on.ReplaceText("7")
            began.ReplaceText("7")
            parent.text.ReplaceText("+")
        when "message"
            MessageBox("Well", "Well?")
        when "window"
            aside it
            Open(it)
            it.beside = parent
        when "focus"
            parent.SetFocus()
        when "where"
            log.text = place
        when "minimize"
            parent.windowstate = windowminimized
        when "icon"
            parent.windowstate = windowminimized
            parent.windowstate = windownormal
        when "large"
            parent.windowstate = windowmaximized
            parent.windowstate = windownormal
        when "away"                                // to look at something, and back
            dragobject there
            there = GetFocus()
            line.SetFocus()
            there.SetFocus()
        when "to the others"                       // and back
            others.SetFocus()
            rows.SetFocus()
        when "looks around"
            row = rows.GetRow()
            if row = 0 then return
            long column
            column = rows.GetColumn()
            rows.SetRow(1)
            rows.SetColumn(2)
            rows.SetRow(row)
            rows.SetColumn(column)
        when "draws"
            rows.SetRedraw(false)
            rows.SetRedraw(true)
        when "moves"
            rows.x += 20
            rows.height += 20
            rows.height -= 20
            rows.x -= 20
        when "shares"
            others.ShareDataOff()
            rows.ShareData(others)
        when "shares anew"
            others.ShareDataOff()
            others.Retrieve(0)
            rows.ShareData(others)
        when "some rows"
            rows.Update()
            row = rows.GetRow()
            rows.Retrieve(1)
            rows.ScrollToRow(row)
        when "reset update"
            if rows.Update(true, false) = 1 then rows.ResetUpdate()
        when "order alone"
            rows.SetSort("amount desc")
            rows.GroupCalc()
        when "sorts unseen"
            rows.SetRedraw(false)
            row = rows.GetRow()
            rows.SetSort("amount asc")
            rows.Sort()
            rows.ScrollToRow(row)
            rows.SetRedraw(true)
        when "moves it"
            row = rows.Find("id = 2", 1, rows.RowCount())
            if row > 0 then rows.RowsMove(row, row, mainrows, rows, 9, mainrows)
        when "stays"
            rows.ScrollToRow(rows.GetRow())
            others.ScrollToRow(others.GetRow())
        when "flash columns"
            rows.Modify("price visible no~nseen visible no~nnote visible no~nstate visible no")
            rows.Modify("price visible yes~nseen visible yes~nnote visible yes~nstate visible yes")
        when "marks"
            rows.SelectRow(0, true)
            rows.SelectRow(0, false)
        when "begins again"
            rows.Reset()
            rows.Retrieve(0)
            rows.SetRow(2)
        when "resets"
            rows.Update()
            row = rows.GetRow()
            rows.Reset()
            rows.Retrieve(0)
            rows.ScrollToRow(row)
        when "hide column"
            rows.Modify("amount visible no")
        when "flash column"
            rows.Modify("amount visible no")
            rows.Modify("amount visible yes")
        when "hide"
            parent.Hide()
            parent.Show()
        when "disable"
            parent.enabled = false
            parent.enabled = true
        when "tell"
            log.text = parent.stored()
    end case
end event

type log from statictext within form
    x = 40, y = 720, width = 3000, height = 90
end type

type button from statictext within form
    x = 3050, y = 720, width = 200, height = 90
    text = "Press"
end type

event clicked
    if overrules then
        refuses = false
        rows.AcceptText()
    end if
    log.text = parent.stored()
end event

type others from gridlet within form
    x = 40, y = 900, width = 3200, height = 500
    gridletname = "rows"
end type

type line from singlelineedit within form
    x = 40, y = 1500, width = 800, height = 90
end type

type lines from multilineedit within form
    x = 900, y = 1500, width = 800, height = 300
end type

type town from dropdownlistbox within form
    x = 1800, y = 1500, width = 600, height = 500
    item = {"Oslo", "Rome"}
    allowediting = true
end type

type number from editmask within form
    x = 2500, y = 1500, width = 600, height = 90
    mask = "#,##0.00"
    maskdatatype = masknumeric
end type

type due from datepicker within form
    x = 1800, y = 1900, width = 600, height = 90
end type

type on from editmask within form
    x = 2500, y = 1900, width = 600, height = 90
    maskdatatype = maskdate
    mask = "dd/mm/yyyy"
end type

type began from editmask within form
    x = 2500, y = 2000, width = 600, height = 90
    maskdatatype = masktime
    mask = "hh:mm"
end type

type text from richtextedit within form
    x = 40, y = 1900, width = 1600, height = 300
end type

type bar from ribbonbar within form
    y = 2650, width = 3200
end type

event constructor
    long panel
    ribboncomboboxitem place
    ribbonspinitem number
    panel = insertpanellast(insertcategorylast("Home"), "Order")
    place = create ribboncomboboxitem
    place.allowedit = true
    place.additem("Oslo")
    insertcomboboxlast(panel, place)
    number = create ribbonspinitem
    number.allowedit = true
    insertspinlast(panel, number)
end event

type book from tab within form
    x = 40, y = 2250, width = 3200, height = 350
end type

type first from userobject within book
    text = "First"
end type

type name from singlelineedit within first
    width = 600, height = 90
end type

type note from singlelineedit within first
    x = 700, width = 600, height = 90
end type

type second from userobject within book
    text = "Second"
end type

type place from singlelineedit within second
    width = 600, height = 90
end type

type plants from treeview within form
    x = 1800, y = 2010, width = 600, height = 220
    editlabels = true
end type

event constructor
    InsertItemLast(0, "Oak", 0)
end event
