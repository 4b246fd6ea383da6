// Forms in which something else happens between two letters.
global type typing from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    string table = "create table goods (id integer primary key, price numeric(14, 2), amount numeric(14, 2), "
    table += "sum numeric(14, 2), began time, due date, seen datetime, note varchar(40), code varchar(12), "
    table += "remark varchar(900), state char(1), owner integer)"
    execute immediate :table;
    form it
    Open(it)
end event
