// New rows lose the keys that a rollback has taken from them: other rows may have these by then.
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

// Behind a plain Update() it isn't needed. What was changed before the commit stays a change, and later changes
// are those that it is to forget.
public subroutine test_reset_behind_a_plain_update ()
    string mistakes, definition = "update orders~nretrieve~nselect id, customer from orders;~nend retrieve~n"
    datastore orders = create datastore
    execute immediate "delete from orders";
    commit;
    orders.Create(definition + "long id key~nstring customer", mistakes) // => 1
    orders.SetTransObject(sqlca)
    orders.SetItem(orders.InsertRow(0), "id", 1)
    orders.Update()                         // => 1
    orders.SetItem(orders.InsertRow(0), "id", 2)
    commit;
    orders.ResetUpdate()
    orders.ModifiedCount()                  // => 1
    orders.Update()                         // => 1
    commit;
    orders.SetItem(1, "customer", "Ada")
    orders.ResetUpdate()
    orders.ModifiedCount()                  // => 0
end subroutine
