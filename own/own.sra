global type own from application
end type

event open
    int i
    form it
    sqlca.connecttext = ":memory:"
    connect;
    execute immediate "create table people (id integer primary key, name varchar(80), amount decimal(10,2), note varchar(200))";
    for i = 1 to 4
        insert into people (id, name, amount, note) values (:i, 'Person ' || :i, :i, null);
    end for
    Open(it)
end event
