global type sql_test from nonvisualobject
    watched db
    boolean is_postgresql = @IS_POSTGRESQL@, binds = @BINDS@
    private long least_id = 2
    declare others cursor
        for select name from people where id >= :least_id order by id;
    declare asked dynamic procedure for sqlsa;
end type

protected function string next_other ()
    string name
    fetch others into :name;
    return name
end function

// Connects sqlca to an empty database, and runs the statement there.
protected subroutine start (string statement)
    if IsValid(db) then disconnect using db;
    db = create watched
    sqlca = db
    @CONNECTION@
    connect;
    status()                                         // => ok
    if is_postgresql then
        must("drop schema public cascade")
        must("create schema public")
    end if
    must(statement)
end subroutine

// With a table of three people.
protected subroutine start ()
    start("create table people (id integer primary key, name varchar(40), amount numeric(12, 2))")
    must("insert into people values (1, 'Ada', 10.5), (2, 'Grace', null), (3, 'Edsger', -3.25)")
end subroutine

protected subroutine must (string statement)
    execute immediate :statement;
    status()                                         // => ok
    commit;
end subroutine

protected function string status ()
    if sqlca.sqlstatus = 0 then return "ok"
    if sqlca.sqlstatus = 100 then return "not found"
    return sqlca.messagetext
end function

protected function string either (string on_sqlite, string on_postgresql)
    if is_postgresql then return on_postgresql
    return on_sqlite
end function

// The first column of all rows.
protected function string listed (string query)
    string all, each
    declare rows dynamic cursor
        for sqlsa;
    prepare sqlsa from :query;
    open rows;
    fetch rows into :each;
    while sqlca.sqlstatus = 0
        if IsNull(each) then each = "null"
        all += " " + each
        fetch rows into :each;
    end while
    if sqlca.sqlstatus < 0 then all += " " + sqlca.messagetext
    close rows;
    return Mid(all, 2)
end function
