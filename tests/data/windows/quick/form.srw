global type form from window
    title = "Quick"
    x = 20, y = 20, width = 4300, height = 2400
    menuname = "m_form"
    long ticks
    string habit
end type

event open
    list.SetTransObject(sqlca)
    list.ShareData(card)
end event

event timer
    ticks = ticks + 1
    if Mod(ticks, 4) = 0 then list.Update()
    if Mod(ticks, 7) = 0 then refresh()
    if Mod(ticks, 5) = 0 then list.Sort()
end event

event keydown
    work()
end event

// What the scripts of key events do, by the habit that is tested.
public subroutine work ()
    case habit
        when "saves"
            list.Update()
        when "sorts"
            list.Sort()
        when "disables"
            list.enabled = false
            card.enabled = false
            list.enabled = true
            card.enabled = true
        when "yields"
            Yield()
        when "lends"
            lend()
        when "posts"
            post lend()
            post save()
    end case
end subroutine

public subroutine save ()
    list.Update()
    list.Sort()
end subroutine

// An empty row that was just added would go.
public subroutine refresh ()
    long row = list.GetRow()
    if list.Find("IsNull(article)", 1, list.RowCount()) > 0 then return
    if list.ModifiedCount() > 0 then
        if list.Update() <> 1 then return
    end if
    list.Retrieve()
    list.ScrollToRow(row)
end subroutine

// Gives the focus away, and back.
public subroutine lend ()
    graphicobject focus = GetFocus()
    dragobject before
    if IsValid(focus) then
        if focus.TypeOf() = objectwindow then return
        before = focus
        order.SetFocus()
        before.SetFocus()
    end if
end subroutine

public subroutine add ()
    long row = list.InsertRow(0)
    list.ScrollToRow(row)
    list.SetColumn("article")
    list.SetFocus()
end subroutine

public function string stored ()
    string all
    long row
    list.Update()
    list.Sort()
    for row = 1 to list.RowCount()
        string remark = list.GetItemString(row, "remark")
        if IsNull(remark) then remark = ""
        all += list.GetItemString(row, "article") + "|" + String(list.GetItemNumber(row, "amount")) + "|" + remark + ";"
    end for
    return all
end function

type order from singlelineedit within form
    x = 40, y = 40, width = 500, height = 90
end type

event change
    if Left(this.text, 6) = "begin " then
        habit = Mid(this.text, 7)
        delete from lines;
        list.Retrieve()
        Timer(0.01)
    elseif this.text = "tell" then
        Timer(0)
        told.text = stored()
    end if
end event

type told from multilineedit within form
    x = 600, y = 40, width = 500, height = 90
end type

type list from gridlet within form
    x = 40, y = 200, width = 2000, height = 1700
    gridletname = "lines"
end type

event rowchange
    if currentrow > 0 then card.ScrollToRow(currentrow)
end event

event key
    parent.work()
    if this.GetColumnName() = "article" and Len(this.GetText()) = 3 then
        if habit = "leads" or habit = "leads and yields" then this.SetColumn("amount")
        if habit = "leads and yields" then Yield()
    end if
    if habit = "keeps" and (key = keyletterx or key = keybackspace) then return 1
end event

type card from gridlet within form
    x = 2100, y = 200, width = 1400, height = 1000
    gridletname = "card"
end type

event rowchange
    if currentrow > 0 then list.ScrollToRow(currentrow)
end event

event key
    parent.work()
end event

type plain from singlelineedit within form
    x = 2100, y = 1300, width = 1400, height = 90
end type

type town from dropdownlistbox within form
    x = 2100, y = 1420, width = 1400, height = 300
    allowediting = true
end type

type code from editmask within form
    x = 2100, y = 1560, width = 1400, height = 90
    mask = "xxxxxxxxxxxxxxxxxxxx"
end type

type letter from richtextedit within form
    x = 2100, y = 1680, width = 1400, height = 300
end type
