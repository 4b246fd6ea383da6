// Customers and their invoices, kept in a database. Each start is another day of business; then people go on in
// a window, if there is a screen.
//
//     ./run examples/billing                                    in the SQLite file billing.db
//     ./run examples/billing PostgreSQL DATABASE SERVER USER    the password comes from ~/.pgpass
global type billing from application
    customers clients
    invoices ledger
end type

event open
    database books = create database
    sqlca = books
    try
        books.connect_to(commandline)
        clients = create customers
        ledger = create invoices
        clients.set_up()
        ledger.set_up()
        commit;

        sell("Ada Lovelace", "Desk", 1, 389.00)
        sell("Conor O'Brien", "Chair", 4, 74.95)
        sell("Ada Lovelace", "Lamp", 2, 24.90)
        environment here
        desk books_of_today
        GetEnvironment(here)
        if here.screenheight > 0 then
            OpenWithParm(books_of_today, ledger)
            return
        end if
        sell("Grace Hopper", "Shelf", 0, 120.00)
        ledger.settle_oldest(clients.number_of("Ada Lovelace"))
        commit;
        MessageBox("Open invoices", ledger.open_ones(clients))
        MessageBox("Customers", clients.overview())
        disconnect;
    catch (database_problem problem)
        MessageBox("The database refuses", problem.text)
        message.longparm = 1
    end try
end event

// A sale is kept whole, or not at all: a customer who is new goes again with an invoice that is refused.
public subroutine sell (string customer, string article, long quantity, decimal{2} price)
    try
        ledger.write(clients.number_of(customer), article, quantity, price)
        commit;
    catch (database_problem problem)
        rollback;
        ledger.Retrieve()
        MessageBox("Not sold", String(quantity) + " x " + article + " to " + customer)
    end try
end subroutine
