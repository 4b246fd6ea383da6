global type lacking from sql_test
end type

public subroutine test_current_of ()
    long id
    declare ids cursor for select id from people;
    start()
    open ids;
    fetch ids into :id;
    delete from people where current of ids;
    status()                                         // => Database does not support WHERE CURRENT OF <cursor-name>
end subroutine

public subroutine test_procedure ()
    declare missing procedure for add_interest(5);
    start()
    execute missing;
    sqlca.sqlstatus                                  // => -1
end subroutine
