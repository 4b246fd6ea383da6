// Orders, and the lines of the one that the user has chosen.
global type details from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    string table = "create table orders (id integer primary key)"
    execute immediate :table;
    table = "create table lines (orders integer, place integer, price numeric(14, 2), primary key (orders, place))"
    execute immediate :table;
    form it
    Open(it)
end event
