global type form from window
    title = "Typing"
    width = 3400, height = 2200
    menuname = "m_form"
    string saved
    boolean inserts
end type

event open
    gridletchild owners
    rows.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea")
    rows.ShareData(others)
    others.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea")
end event

public subroutine begin ()
    rows.Reset()
    rows.ImportString("1~t50~t6~t10:00:00~t2026-01-05~tnote~to~t17~r~n2~t7~t8~t11:00:00~t2026-02-05~tother~td~t18~r~n3~t90~t1~t12:00:00~t2026-03-05~tlast~to~t18")
    rows.SetSort("id asc")
    rows.Sort()
    rows.SetRow(2)
end subroutine

// Of the row that people type into, wherever it is.
public function string stored ()
    string result
    long row, column
    row = rows.Find("id = 2", 1, rows.RowCount())
    if row = 0 then return "gone"
    if row <> rows.GetRow() then result = "elsewhere "
    result += String(rows.GetItemDecimal(row, "price")) + "|" + String(rows.GetItemDecimal(row, "amount"))
    result += "|" + String(rows.GetItemTime(row, "began")) + "|" + String(rows.GetItemDate(row, "due"))
    result += "|" + rows.GetItemString(row, "note") + "|" + rows.GetItemString(row, "state")
    return result + "|" + String(rows.GetItemNumber(row, "owner")) + "|" + String(rows.RowCount())
end function

type rows from gridlet within form
    x = 40, y = 40, width = 3200, height = 500
    gridletname = "rows"
end type

event itemchange
    if inserts then InsertRow(1)
end event

type order from singlelineedit within form
    x = 40, y = 600, width = 1000, height = 90
end type

event change
    blob report
    case this.text
        when "begin"
            parent.begin()
        when "accept"
            rows.AcceptText()
        when "save"
            rows.Update()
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
            others.SetItem(2, "note", others.GetItemString(2, "note"))
        when "insert above"
            rows.InsertRow(1)
        when "delete above"
            rows.DeleteRow(1)
        when "other inserts"
            others.InsertRow(1)
        when "other deletes"
            others.DeleteRow(1)
        when "move"
            rows.RowsMove(1, 1, mainrows, rows, 9, mainrows)
        when "other moves"
            others.RowsMove(2, 2, mainrows, others, 1, mainrows)
        when "itemchange inserts"
            inserts = not inserts
        when "message"
            MessageBox("Well", "Well?")
        when "window"
            aside it
            Open(it)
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

type text from richtextedit within form
    x = 40, y = 1900, width = 1600, height = 300
end type
