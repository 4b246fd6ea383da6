// The user walks through a list that timers refresh, sort and filter.
global type walking from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    string table = "create table goods (id integer primary key, price numeric(14, 2), note varchar(40), due date, "
    table += "state char(1))"
    execute immediate :table;
    form it
    Open(it)
end event
