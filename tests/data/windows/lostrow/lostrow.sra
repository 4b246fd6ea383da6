// Lines that others delete while somebody types there.
global type lostrow from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table lines (id integer primary key, part text, supplier text, remark text)";
    deliveries it
    Open(it)
end event
