// Shows in its title what the user has chosen for the rows.
global type form from window
    title = "Sales"
    width = 1200, height = 600
end type

type ask from commandbutton within form
    x = 40, y = 40
    text = "Ask"
end type

event clicked
    datastore store = create datastore
    transaction books = create transaction
    books.connecttext = ":memory:"
    connect using books;
    execute immediate "create table sales (city varchar(20), state varchar(9), amount integer)" using books;
    insert into sales values ('Rom', 'paid', 5) using books;
    insert into sales values ('Oslo', 'open', 7) using books;
    string columns = "retrieve~nselect city, state, amount from sales~nend retrieve~n"
    store.Create(columns + "string city~nstring state~nlong amount~ncrosstab city by state amount")
    store.SetTransObject(books)
    store.Retrieve()
    parent.title = String(store.CrosstabDialog()) + " " + store.GetItemString(1, 1) + store.GetItemString(1, 2)
end event
