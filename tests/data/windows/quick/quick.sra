// The user types faster than the program works, while a timer saves, sorts and loads the rows.
global type quick from application
end type

event open
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table lines (id integer primary key, article varchar(40), amount integer, remark varchar(200))";
    form it
    Open(it)
end event
