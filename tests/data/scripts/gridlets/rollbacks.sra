// New rows lose the keys that a rollback has taken from them: somebody else may have these by then.
global type rollbacks from application
end type

public subroutine test_keys_of_new_rows ()
    string mistakes, definition = "update orders~nretrieve~nselect id, customer from orders;~nend retrieve~n"
    datastore orders = create datastore
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table orders (id integer primary key, customer text)";
    commit;
    orders.Create(definition + "long id key generated~nstring customer", mistakes) // => 1
    orders.SetTransObject(sqlca)
    orders.InsertRow(0)
    orders.InsertRow(0)
    orders.SetItem(1, "customer", "Ada")
    orders.SetItem(2, "customer", "Eve")
    orders.SetItem(2, "id", 9)
    orders.Update(true, false)              // => 1
    orders.GetItemNumber(1, "id")           // => 1
    rollback;
    IsNull(orders.GetItemNumber(1, "id"))   // => true
    orders.GetItemNumber(2, "id")           // => 9
    insert into orders (customer) values ('Bob');
    orders.Update(true, false)              // => 1
    orders.GetItemNumber(1, "id")           // => 2
    commit;
    orders.ResetUpdate()
    rollback;
    orders.GetItemNumber(1, "id")           // => 2
end subroutine
