// The user adds rows by commands while timers save, load and arrange them.
global type newrows from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table lines (id integer primary key, service varchar(40), price numeric(12, 2))";
    clock it
    Open(it)
end event
