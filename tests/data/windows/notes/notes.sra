global type notes from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table notes (id integer primary key, remark varchar(2000), tag varchar(10))";
    insert into notes values (1, 'plain', 'new');
    insert into notes values (2, '{\rtf1 very {\b bold}}', null);
    form it
    Open(it)
end event
