global type worklist from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table tasks (id integer, title varchar(20), state char(1), cost numeric(14, 2))";
    insert into tasks values (1, 'Paint', 'o', 12.50);
    insert into tasks values (2, 'Plant', 'd', 123456789012.50);
    insert into tasks values (3, 'Build', 'o', 7);
    insert into tasks values (4, 'Clean', 'o', 8);
    form it
    Open(it)
end event
