// Scripts end the Gridlet, its connection or its rows in every event, and in functions that it calls.
global type endings from application
    transaction books
    line_store store
    string armed
    int action
    string missed
end type

public subroutine act (string where)
    if where <> armed then return
    armed = ""
    case action
        when 1
            destroy store
        when 2
            disconnect using books;
        when 3
            store.Reset()
        when 4
            store.Create("string other")
        when 5
            store.DeleteRow(1)
        when 6
            store.Retrieve()
        when 7
            store.Sort()
            store.InsertRow(1)
        when 8
            store.gridletname = "lines"
        when 9
            destroy books
    end case
end subroutine

private subroutine work ()
    blob pdf
    store.Retrieve()
    store.SetRow(2)
    store.SetColumn(2)
    store.InsertRow(0)
    store.SetItem(1, "name", "changed")
    store.SetText("typed")
    store.AcceptText()
    store.SetText("refused")
    store.AcceptText()
    store.SetText("typed")
    store.AcceptText()
    store.Collapse(1, 1)
    store.Expand(1, 1)
    store.SaveNativePDFToBlob(pdf)
    store.SetItem(4, "id", 1)
    store.GetItemString(1, "louder")
    store.SetSort("louder")
    store.Sort()
    store.SetFilter("louder <> 'x'")
    store.Filter()
    store.Find("louder = 'y'", 1, 9)
    store.DeleteRow(2)
    store.ReselectRow(1)
    store.Update()
    store.SetItem(store.GetRowFromId(4), "id", 9)
    store.Update(true, false)
    store.SetSQLSelect("select nothing")
    store.Retrieve()
end subroutine

private subroutine try_event (string event_name)
    for action = 1 to 9
        books = create transaction
        books.connecttext = ":memory:"
        connect using books;
        execute immediate "create table lines (id integer primary key, name varchar(20))" using books;
        insert into lines values (1, 'a'), (2, 'b'), (3, 'c') using books;
        store = create line_store
        store.SetTransObject(books)
        armed = event_name
        try
            work()
        catch (runtimeerror gone)
            // An object that was destroyed can't be asked.
        end try
        if armed <> "" then missed += armed + String(action) + " "
    end for
end subroutine

public subroutine test_every_event ()
    try_event("retrievestart")
    try_event("retrieverow")
    try_event("retrieveend")
    try_event("sql")
    try_event("updatestart")
    try_event("updateend")
    try_event("rowchanging")
    try_event("rowchange")
    try_event("itemfocuschanged")
    try_event("dberror")
    try_event("itemchange")
    try_event("itemvalidationerror")
    try_event("collapsing")
    try_event("collapsed")
    try_event("expanding")
    try_event("expanded")
    try_event("printstart")
    try_event("printpage")
    try_event("printend")
    try_event("function")
    missed                                              // => ""
end subroutine
