// People fill a Gridlet in one transaction over many events, a letter for each step:
//
//     n adds a row, m changes the first one, w the last, k gives another key, p copies a row, v moves one
//     d deletes the first row, b brings deleted ones back, f leaves some out or shows them again
//     u updates, U without a reset, c commits, s does it all; a retrieves again, x fails
//     r rolls back, t by a text; g leaves the half of another object's work over the same connection
//     (...) yields, while that runs as an event of its own, whose error is caught
global type saving from application
    long row
    string told, wrong
    datastore known, numbered, shared    // that of the known ones
    boolean filters, is_there[]          // by their tags
    long marks[]
end type

event systemerror
    if Pos(error.text, "Divide by zero") = 0 then wrong += error.text + " " + String(error.line) + ";"
end event

public function long begin ()
    @CONNECTION@
    connect;
    known = opened("known", "")
    numbered = opened("numbered", "@GENERATED@")
    shared = opened("known", "")
    known.ShareData(shared)
    string steps = "@STEPS@ "
    while steps <> ""
        this.post work(Left(steps, Pos(steps, " ") - 1))
        steps = Mid(steps, Pos(steps, " ") + 1)
    end while
    return 1
end function

private function datastore opened (string name, string generated)
    string mistakes
    datastore store = create datastore
    store.Create("update " + name + "~nretrieve~nselect id, mark, tag from " + name + ";~nend retrieve~n" +
                 "long id key" + generated + "~nlong mark~nlong tag", mistakes)
    store.SetTransObject(sqlca)
    return store
end function

private subroutine filter (datastore store)
    string condition
    if filters then condition = "Mod(mark, 2) = 0"
    store.SetFilter(condition)
    store.Filter()
end subroutine

public subroutine work (string steps)
    int at
    for at = 1 to Len(steps)
        string letter = Mid(steps, at, 1)
        if letter = "(" then
            this.post work(Mid(steps, at + 1, Pos(steps, ")", at) - at - 1))
            at = Pos(steps, ")", at)
            try
                Yield()
            catch (runtimeerror e)
            end try
        else
            take(letter)
        end if
    end for
end subroutine

private subroutine take (string letter)
    int zero
    row++
    case letter
        when "o"
            insert into known (id) values (:row);
        when "u"
            known.Update()
            numbered.Update()
        when "U"
            known.Update(true, false)
            numbered.Update(true, false)
        when "s"
            save_together()
        when "c"
            commit;
        when "r"
            rollback;
        when "t"
            execute immediate "rollback";
        when "g"
            try
                visit()
            catch (runtimeerror e)
            end try
        when "x"
            zero = 1 / zero
        else
            if letter = "f" then filters = not filters
            edit(known, letter, row * 2 + 1)
            edit(numbered, letter, row * 2)
    end case
end subroutine

private subroutine visit ()
    int zero
    transaction visitor = create transaction
    visitor.connection = sqlca.DBHandle()
    connect using visitor;
    insert into known (id) values (-1) using visitor;
    zero = 1 / zero
end subroutine

private subroutine save_together ()
    if known.Update(true, false) <> 1 or numbered.Update(true, false) <> 1 then
        rollback;
        return
    end if
    commit;
    if sqlca.sqlstatus <> 0 then return
    known.ResetUpdate()
    numbered.ResetUpdate()
end subroutine

// Each row has a tag, by which it is known whatever becomes of its key.
private subroutine edit (datastore store, string letter, long tag)
    long at, last = store.RowCount()
    if letter = "f" then filter(store)
    if letter = "a" then retrieve_again(store)
    if letter = "n" then
        at = store.InsertRow(0)
        store.SetItem(at, "tag", tag)
        marks[tag] = 0
        is_there[tag] = true
        if store = known then store.SetItem(at, "id", row)
    end if
    if letter = "b" then
        for at = 1 to store.DeletedCount()
            is_there[store.GetItemNumber(at, "tag", deletedrows)] = true
        end for
        store.RowsMove(1, store.DeletedCount(), deletedrows, store, 1, mainrows)
    end if
    if last = 0 then return
    case letter
        when "m"
            mark(store, 1)
        when "w"
            if store = known then mark(shared, last) else mark(store, last)
        when "k"
            if store = known then store.SetItem(1, "id", row)
        when "d"
            is_there[store.GetItemNumber(1, "tag")] = false
            store.DeleteRow(1)
        when "p"
            store.RowsCopy(1, 1, mainrows, store, 1, mainrows)
            marks[tag] = marks[store.GetItemNumber(1, "tag")]
            is_there[tag] = true
            store.SetItem(1, "tag", tag)
            // Only of a generated key it is known that the database makes another.
            if store = known or "@GENERATED@" = "" then store.SetItem(1, "id", 1000 + row)
        when "v"
            store.RowsMove(1, 1, mainrows, store, last + 1, mainrows)
    end case
end subroutine

// What was not written before goes.
private subroutine retrieve_again (datastore store)
    long at
    for at = 1 to UpperBound(is_there)
        if (Mod(at, 2) = 1) = (store = known) then is_there[at] = false
    end for
    store.Retrieve()
    for at = 1 to store.RowCount()
        see(store, at, mainrows)
    end for
    for at = 1 to store.FilteredCount()
        see(store, at, filteredrows)
    end for
end subroutine

private subroutine see (datastore store, long at, gridletbuffer where)
    long tag = store.GetItemNumber(at, "tag", where)
    is_there[tag] = true
    marks[tag] = 0
    if not IsNull(store.GetItemNumber(at, "mark", where)) then marks[tag] = store.GetItemNumber(at, "mark", where)
end subroutine

private subroutine mark (datastore store, long at)
    store.SetItem(at, "mark", row)
    marks[store.GetItemNumber(at, "tag")] = row
end subroutine

// Rows that are not as somebody has left them.
private function string differences (datastore store)
    long at, tag, count
    string all
    for tag = 1 to UpperBound(is_there)
        if is_there[tag] and (Mod(tag, 2) = 1) = (store = known) then count++
    end for
    if count <> store.RowCount() then all = " " + String(count) + " rows"
    for at = 1 to store.RowCount()
        tag = store.GetItemNumber(at, "tag")
        string now = store.GetItemString(at, "mark")
        if IsNull(now) then now = "0"
        if not is_there[tag] or now <> String(marks[tag]) then all += " " + String(tag) + " was " + String(marks[tag])
    end for
    return all
end function

// A row that waits for its commit, while another event fails.
public function boolean keeps_key ()
    long at = numbered.InsertRow(0)
    numbered.SetItem(at, "mark", 5)
    numbered.Update(true, false)
    this.post work("ox")
    try
        Yield()
    catch (runtimeerror e)
    end try
    commit;
    numbered.ResetUpdate()
    return numbered.GetItemNumber(at, "id") > 0
end function

// What people see when they have saved, and what the tables hold then.
public function string seen_and_saved ()
    filters = false
    filter(known)
    filter(numbered)
    long saved = known.Update() + numbered.Update()
    commit;
    // Its work was lost, and it has said so.
    if saved <> 2 or sqlca.sqlstatus <> 0 then
        rollback;
        saved = known.Update() + numbered.Update()
        commit;
    end if
    if saved <> 2 or sqlca.sqlstatus <> 0 then return "not saved " + known.DBErrorMessage() + numbered.DBErrorMessage()
    string seen = rows_of(known) + "," + rows_of(numbered)
    known.Retrieve()
    numbered.Retrieve()
    seen += wrong + differences(known) + differences(numbered)
    return seen + " = " + rows_of(known) + "," + rows_of(numbered)
end function

private function string rows_of (datastore store)
    string all
    long at
    store.SetSort("id")
    store.Sort()
    for at = 1 to store.RowCount()
        all += " " + store.GetItemString(at, "id")
        if not IsNull(store.GetItemString(at, "mark")) then all += ":" + store.GetItemString(at, "mark")
    end for
    return all
end function
