// Queries that write.
global type booking from application
end type

public subroutine test_refused_rows ()
    int n
    long counted
    @CONNECTION@
    connect;
    execute immediate "create table if not exists booked (n integer)";
    execute immediate "create or replace function book(n integer) returns integer language sql as 'insert into booked values (n); select 99999 + n'";
    execute immediate "create or replace function book_all(n integer) returns setof integer language sql as 'insert into booked values (n); select 1 union select 2'";
    commit;
    insert into booked values (7);
    select book(2) into :n;
    sqlca.sqlstatus                          // => -1
    select book_all(2) into :n;
    sqlca.sqlstatus                          // => -1
    select count(*) into :counted from booked;
    counted                                  // => 1
    select book(2) into :counted;
    counted                                  // => 100001
    rollback;
    sqlca.autocommit = true
    select book(2) into :n;
    sqlca.sqlstatus                          // => -1
    select count(*) into :counted from booked;
    counted                                  // => 0
    select book(2) into :counted;
    select count(*) into :counted from booked;
    counted                                  // => 1
    delete from booked;
    disconnect;
    sqlca.autocommit = false
end subroutine
