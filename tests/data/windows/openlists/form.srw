global type form from window
    title = "Open lists"
    width = 2400, height = 1900
end type

event open
    rows.SetTransObject(sqlca)
    begin()
end event

public subroutine offer ()
    gridletchild owners
    rows.GetChild("owner", owners)
    owners.Reset()
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea~r~n20~tRob~r~n21~tRon")
end subroutine

public subroutine fill ()
    fixed.Reset()
    free.Reset()
    string town, towns[] = {"Oslo", "Paris", "Riga", "Rome", "Turin"}
    integer i
    for i = 1 to UpperBound(towns)
        fixed.AddItem(towns[i])
        free.AddItem(towns[i])
    end for
end subroutine

public subroutine tell ()
    told.text += fixed.text + " " + free.text + " " + String(due.value) + " " + day.text + " "
    told.text += rows.ExportRowAsJSON(rows.Find("id = 2", 1, rows.RowCount()))
end subroutine

event keydown
    if key = keyf9 then
        rows.AcceptText()
        told.text = ""
        tell()
    end if
end event

public subroutine begin ()
    delete from goods;
    insert into goods values (1, 'w', 19, '2027-01-05');
    insert into goods values (2, 'o', 18, '2027-02-05');
    insert into goods values (3, 'd', 17, '2027-03-05');
    rows.SetFilter("")
    rows.SetSort("id asc")
    rows.Retrieve()
    offer()
    rows.SetRow(2)
    fill()
    fixed.SelectItem(2)
    free.SelectItem(2)
    due.value = DateTime(Date("2027-03-05"))
    day.text = "2027-03-05"
    told.text = ""
end subroutine

public subroutine move (integer by)
    fixed.x += by
    free.x += by
    due.x += by
    day.x += by
    rows.x += by
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

// Each of these leaves the fields as they were.
event change
    long row
    case this.text
        when "begin"
            parent.begin()
        when "moved"
            parent.move(40)
            parent.move(-40)
        when "sorted"
            rows.SetSort("state desc")
            rows.Sort()
        when "filtered"
            rows.SetFilter("id > 1")
            rows.Filter()
        when "saved"
            rows.Update()
        when "retrieved"
            rows.Update()
            row = rows.GetRow()
            rows.Retrieve()
            rows.ScrollToRow(row)
        when "tell"
            parent.tell()
            told.text += " in " + String(rows.GetItemNumber(rows.GetRow(), "id")) + rows.GetColumnName()
    end case
end event

type told from statictext within form
    x = 40, y = 160, width = 2200, height = 90
end type

type fixed from dropdownlistbox within form
    x = 40, y = 300, width = 600, height = 500
end type

event selchange
    told.text += "fixed=" + this.text + " "
end event

type free from dropdownlistbox within form
    x = 700, y = 300, width = 600, height = 500
    allowediting = true
end type

event selchange
    told.text += "free=" + this.text + " "
end event

type due from datepicker within form
    x = 1400, y = 300, width = 600, height = 90
end type

event valuechanged
    told.text += "due=" + String(this.value) + " "
end event

type day from editmask within form
    x = 40, y = 450, width = 600, height = 90
    maskdatatype = maskdate
    mask = "yyyy-mm-dd"
    dropdowncalendar = true
end type

event modified
    told.text += "day=" + this.text + " "
end event

type rows from gridlet within form
    x = 40, y = 600, width = 2200, height = 500
    gridletname = "goods"
end type

event itemchange
    told.text += "item=" + data + " "
end event

type next_one from singlelineedit within form
    x = 700, y = 450, width = 600, height = 90
end type

type ok from commandbutton within form
    x = 40, y = 1200, width = 400, height = 90
    text = "OK"
    default = true
end type

event clicked
    told.text += "OK "
end event

type no from commandbutton within form
    x = 500, y = 1200, width = 400, height = 90
    text = "Cancel"
    cancel = true
end type

event clicked
    told.text += "Cancel "
end event
