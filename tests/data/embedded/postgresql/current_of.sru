global type current_of from sql_test
end type

public subroutine test_changes ()
    string name
    declare each cursor for select name from people order by id for update using db;
    start()
    sqlca = create transaction
    update people set name = 'early' where current of each;
    db.messagetext                                   // => Cursor is not open
    open each;
    fetch each into :name;
    while db.sqlstatus = 0
        name += "'"
        if name = "Grace'" then
            delete from people where current of each;
        else
            update people set name = :name::text where current of each;
        end if
        String(db.sqlstatus) + String(db.rowcount)   // => 01
        fetch each into :name;
    end while
    close each;
    sqlca = db
    listed("select name from people order by id")    // => Ada' Edsger'
end subroutine

public subroutine test_dynamic ()
    long id = 2
    declare found dynamic cursor for sqlsa;
    start()
    prepare sqlsa from "select id from people where id = ? for update";
    open found using :id;
    fetch found into :id;
    update people set amount = :id where current of found;
    status()                                         // => ok
    db.at_preview = "rollback"
    delete from people where current of found;
    status()                                         // => Cursor is not open
end subroutine
