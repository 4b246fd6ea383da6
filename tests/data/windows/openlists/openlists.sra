// Fields with an open list or calendar, to which something happens.
global type openlists from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table goods (id integer primary key, state char(1), owner integer, due date)";
    form it
    Open(it)
end event
