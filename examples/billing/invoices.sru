// The bills are the rows of a data store: they are retrieved once, changed here, and written back together.
global type invoices from datastore
    string gridletname = "invoices"
end type

// What the database refuses, such as a quantity of 0.
event dberror
    database_problem problem = create database_problem
    problem.text = sqlerrtext
    throw problem
end event

public subroutine set_up ()
    execute immediate "create table if not exists invoices (" +
                      "number integer primary key, " +
                      "customer integer not null references customers, " +
                      "article varchar(80) not null, " +
                      "quantity integer not null check (quantity > 0), " +
                      "price numeric(12, 2) not null, " +
                      "paid date)";
    SetTransObject(sqlca)
    Retrieve()
end subroutine

// Invoices are numbered without gaps.
public subroutine write (long customer, string article, long quantity, decimal{2} price)
    long row = InsertRow(0)
    SetItem(row, "number", row)
    SetItem(row, "customer", customer)
    SetItem(row, "article", article)
    SetItem(row, "quantity", quantity)
    SetItem(row, "price", price)
    Update()
end subroutine

// All that has changed, or nothing. Gives 1 when it is done.
public function long keep ()
    try
        connect_again()
        Update()
        commit;
        return 1
    catch (database_problem problem)
        MessageBox("Not saved", problem.text)
        return 0
    end try
end function

// The server may have been restarted while the window was open.
private subroutine connect_again ()
    try
        disconnect;
    catch (database_problem problem)
        // There is no connection when the server was away at the last try.
    end try
    connect;
end subroutine

public subroutine settle_oldest (long customer)
    long row = Find("customer = " + String(customer) + " and IsNull(paid)", 1, RowCount())
    if row = 0 then return
    SetItem(row, "paid", Today())
    Update()
end subroutine

public function string open_ones (customers clients)
    string lines
    long row
    SetFilter("IsNull(paid)")
    Filter()
    for row = 1 to RowCount()
        lines += GetItemString(row, "number") + "  " + clients.name_of(GetItemNumber(row, "customer")) + ", "
        lines += GetItemString(row, "article") + "  " + String(GetItemDecimal(row, "amount"), "#,##0.00") + "~n"
    end for
    SetFilter("")
    Filter()
    return lines
end function
