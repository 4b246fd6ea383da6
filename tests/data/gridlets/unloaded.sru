// Its Gridlets come when the process has no descriptor left for their engine.
global type unloaded from nonvisualobject
    transaction books
end type

public subroutine begin ()
    books = create transaction
    books.connecttext = ":memory:"
    connect using books;
end subroutine

public function long count_rows ()
    datastore store = create datastore
    store.Create("long id")
    store.InsertRow(0)
    disconnect using books;
    return store.RowCount()
end function
