// Rows that several Gridlets show while timers work on them.
global type rounds from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    string table = "create table goods (id integer primary key, code varchar(12), name varchar(30), "
    table += "price numeric(14, 2), amount numeric(14, 2), due date, state char(1), ready integer, owner integer)"
    execute immediate :table;
    form it
    Open(it)
end event
