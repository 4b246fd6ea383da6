global type signatures from application
end type

event open
    @CONNECTION@
    connect;
    execute immediate "create table notes (number integer primary key, customer varchar(40), signature text)";
    execute immediate "insert into notes (number, customer) values (1, 'Ada')";
    execute immediate "insert into notes (number, customer) values (2, 'Grace')";
    commit;
    form it
    Open(it)
end event
