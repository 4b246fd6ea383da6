global type form from window
    title = "Rounds"
    width = 3800, height = 3400
    long kept, calls
    string habit                                   // of its scripts
end type

event open
    offer(list)
    offer(card)
    offer(others)
    list.ShareData(card)
    list.ShareData(others)
end event

event keydown
    if key = keyf3 then
        string before = habit                      // which may move the row
        habit = ""
        long row = list.InsertRow(0)
        habit = before
        list.ScrollToRow(row)
        list.SetColumn("code")
        list.SetFocus()
    end if
    if key = keyf5 then refresh(0)
    if key = keyf7 then list.Update()
    if key = keyf8 then list.DeleteRow(0)
end event

public subroutine hear (string what)
    if habit = what + " yields" then Yield()
    if habit = what + " sorts" then list.Sort()
    if habit = what + " filters" then card.Filter()
    if habit = what + " inserts" then others.InsertRow(1)
    if habit = what + " looks" then list.SetRow(list.GetRow())
end subroutine

public subroutine offer (gridlet to)
    gridletchild owners
    to.SetTransObject(sqlca)
    to.GetChild("owner", owners)
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea~r~n20~tBea Lee")
end subroutine

public subroutine begin ()
    long i
    list.Reset()
    delete from goods;
    for i = 1 to 6
        string code = "a" + String(i)
        insert into goods values (:i, :code, 'name', 50, 6, '2026-01-05', 'o', 0, 17);
    end for
    list.SetFilter("")
    list.SetSort("id asc")
    list.Retrieve(0)
end subroutine

// All that is stored.
public function string stored ()
    string all
    long row
    datastore found = create datastore
    if list.Update() <> 1 then all = "refused: " + list.DBErrorMessage() + list.GetMessageText() + " "
    found.gridletname = "goods"
    found.SetTransObject(sqlca)
    found.Retrieve(0)
    found.SetSort("code asc")
    found.Sort()
    for row = 1 to found.RowCount()
        long column
        for column = 2 to 9
            string item = found.GetItemString(row, column)
            if IsNull(item) then item = ""
            all += item + "|"
        end for
        all += "~n"
    end for
    destroy found
    return all
end function

public subroutine refresh (long above)
    if list.Update() = 1 then list.Retrieve(above)
end subroutine

public function string remove (string code)
    long row = list.Find("code = '" + code + "'", 1, list.RowCount())
    if row = 0 then return ""
    list.DeleteRow(row)
    return "done"
end function

// Discards the current row of the list `by`, as when a colleague has deleted it.
public subroutine discard (gridlet by)
    long row = by.GetRow()
    list.SetFilter("")
    list.Filter()
    by.RowsDiscard(row, row, mainrows)
end subroutine

public subroutine arrange (gridlet by, string what)
    if Left(what, 4) = "sort" then
        by.SetSort(Mid(what, 6))
        by.Sort()
    else
        by.SetFilter(Mid(what, 8))
        by.Filter()
    end if
end subroutine

type list from gridlet within form
    x = 40, y = 40, width = 3600, height = 900
    gridletname = "goods"
end type

event itemchange
    hear("item")
end event

event rowchange
    hear("row")
end event

event processenter
    if habit <> "leads on" then return 0
    AcceptText()
    ScrollToRow(GetRow() + 1)
    return 1
end event

type card from gridlet within form
    x = 40, y = 1000, width = 1700, height = 1100
    gridletname = "cards"
end type

event itemchange
    hear("item")
end event

event rowchange
    hear("row")
end event

type others from gridlet within form
    x = 40, y = 2150, width = 3600, height = 900
    gridletname = "goods"
end type

event itemchange
    hear("item")
end event

event rowchange
    hear("row")
end event

type order from singlelineedit within form
    x = 1900, y = 1000, width = 1000, height = 90
end type

event change
    long row
    string what = this.text
    if what = "" then return
    if Left(what, 4) = "ask " then
        MessageBox("Rounds", "Shall I?")
        what = Mid(what, 5)
    end if
    if Left(what, 5) = "open " then
        aside it
        Open(it)
        what = Mid(what, 6)
    end if
    log.text = ""
    if Left(what, 7) = "delete " then log.text = remove(Mid(what, 8))
    if Left(what, 6) = "habit " then habit = Mid(what, 7)
    if Left(what, 5) = "list " then arrange(list, Mid(what, 6))
    if Left(what, 5) = "card " then arrange(card, Mid(what, 6))
    if Left(what, 7) = "insert " then
        string before = habit                      // which may move the row
        habit = ""
        row = others.InsertRow(1)
        others.SetItem(row, "code", Mid(what, 8))
        habit = before
    end if
    case what
        when "begin"
            begin()
        when "tell"
            log.text = stored()
        when "save"
            list.Update()
        when "a colleague deletes the first one"
            delete from goods where id = 1;
        when "a colleague renames the first one"
            update goods set name = 'other' where id = 1;
        when "deletes"
            list.DeleteRow(0)
        when "others save"
            others.Update()
        when "refresh"
            refresh(0)
        when "refresh anew"
            calls -= 1
            refresh(calls)
        when "refresh and return"
            row = list.GetRow()
            refresh(0)
            list.ScrollToRow(row)
        when "asks for the row"                    // and goes on later, behind a `Yield` or an answer
            kept = list.GetRow()
        when "goes to that row"
            if kept > 0 then list.SetRow(kept)
        when "leads"                               // to another item
            list.SetRow(1)
            list.SetColumn("price")
        when "adds a row and goes there"
            habit = ""
            list.ScrollToRow(list.InsertRow(0))
        when "discards"
            discard(list)
        when "card discards"
            discard(card)
        when "moves"
            list.RowsMove(1, 2, mainrows, list, 99, mainrows)
        when "disables"
            list.enabled = false
            card.enabled = false
            list.enabled = true
            card.enabled = true
        when "away"
            dragobject there = GetFocus()
            order.SetFocus()
            there.SetFocus()
        when "other rows"
            if others.Update() = 1 then others.Retrieve(0)
        when "shares anew"
            others.ShareDataOff()
            list.ShareData(others)
    end case
end event

type log from multilineedit within form
    x = 1900, y = 1150, width = 1000, height = 90
end type
