// What becomes of keys and clicks while scripts work, timers tick and windows open.
global type rules from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table towns (code integer primary key, name varchar(40))";
    execute immediate "insert into towns values (1, 'Lyon'), (2, 'Oslo'), (3, 'Rome')";
    desk it
    Open(it)
end event
