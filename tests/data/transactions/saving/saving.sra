// People fill a Gridlet in one transaction over many events, a letter for each step:
//
//     n adds a row, g one whose key the database makes; m changes the first row, d deletes it
//     u updates, c commits, x fails
//     (...) yields, while that runs as an event of its own, whose error is caught
global type saving from application
    long row
    string told
    datastore known, numbered
end type

event systemerror
end event

public function long begin ()
    @CONNECTION@
    connect;
    known = opened("known", "")
    numbered = opened("numbered", " generated")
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
    store.Create("update " + name + "~nretrieve~nselect id, mark from " + name + ";~nend retrieve~n" +
                 "long id key" + generated + "~nlong mark", mistakes)
    store.SetTransObject(sqlca)
    return store
end function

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
        when "n"
            known.SetItem(known.InsertRow(0), "id", row)
        when "g"
            numbered.SetItem(numbered.InsertRow(0), "mark", row)
        when "o"
            insert into known (id) values (:row);
        when "m"
            if known.RowCount() > 0 then known.SetItem(1, "mark", row)
            if numbered.RowCount() > 0 then numbered.SetItem(1, "mark", row)
        when "d"
            if known.RowCount() > 0 then known.DeleteRow(1)
            if numbered.RowCount() > 0 then numbered.DeleteRow(1)
        when "u"
            known.Update()
            numbered.Update()
        when "c"
            commit;
        when "x"
            zero = 1 / zero
    end case
end subroutine

// While an update writes, its event lets others run. Gives what they were told, and what there is of their row.
public function string others_meanwhile ()
    long found, refused
    string all
    for refused = 0 to 1
        patient store = create patient
        store.Create("update known~nretrieve~nselect id from known;~nend retrieve~nlong id key", all)
        store.SetTransObject(sqlca)
        store.SetItem(store.InsertRow(0), "id", 1001)
        store.SetItem(store.InsertRow(0), "id", 1002 - refused)
        told = ""
        this.post write_and_save(refused = 0)
        told += " " + String(store.Update())
        commit;
        all += told + " " + String(sqlca.sqlstatus)
        rollback;
        select count(*) into :found from known where id = 1000;
        all += " " + String(found) + ";"
        delete from known where id >= 1000;
        commit;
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

public subroutine write_and_save (boolean saves)
    insert into known (id) values (1000);
    told += " " + String(sqlca.sqlstatus)
    if not saves then return
    commit;
    told += " " + String(sqlca.sqlstatus)
end subroutine

// What people see when they have saved, and what the tables hold then.
public function string seen_and_saved ()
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
