global type statements from sql_test
    string field, fields[]
    long numbers[2, 2]
end type

type person from structure
    long id
    string name
end type

public subroutine test_changes ()
    long id = 4
    string name = "Barbara"
    start()
    insert into people (id, name) values (:id, :name);
    sqlca.rowcount                                   // => 1
    db.kind = sqlinsert                              // => true
    update people set amount = 1 where id > 1;
    sqlca.rowcount                                   // => 3
    update people set amount = 1 where id > :id;
    status() + String(sqlca.rowcount)                // => ok0
    delete from people where name <> :name and id < 3;
    sqlca.rowcount                                   // => 2
    db.kind = sqldelete                              // => true
    listed("select name from people order by id")    // => Edsger Barbara
    rollback;
    listed("select name from people order by id")    // => Ada Grace Edsger
end subroutine

public subroutine test_select ()
    string name = "before", other = "before"
    long id = 9
    start()
    select name into :name from people where id = :id;
    status() + " " + name                            // => not found before
    select name, id into :name, :other, :id from people where id = 1;
    status()                                         // => Mismatch between retrieve columns and fetch columns
    name + other                                     // => beforebefore
    db.error_code                                    // => -4
    select name into :name from people order by id;
    status() + " " + name                            // => Select returned more than one row Ada
    db.failed_statement                              // => select name from people order by id
    id = 2
    select id + 1, name into :id, :name from people where id = :id;
    status() + " " + String(id) + name               // => ok 3Grace
    sqlca.rowcount                                   // => 1
end subroutine

public subroutine test_violated_constraint ()
    long id = 1
    start()
    insert into people (id) values (4);
    insert into people (id) values (:id);
    sqlca.sqlstatus                                  // => -1
    Pos(Lower(status()), "unique") > 0               // => true
    db.errors                                        // => 1
    db.error_code = sqlca.dbmscode and sqlca.dbmscode <> 0 // => true
    Left(db.failed_statement, 18)                    // => insert into people
    commit;
    listed("select id from people order by id")      // => 1 2 3 4
end subroutine

private subroutine name_of (long id, ref string name)
    select name into :name from people where id = :id;
end subroutine

public subroutine test_places_of_variables ()
    person one
    string names[]
    long i = 2
    constant long third = 3
    start()
    one.id = 1
    numbers[2, 1] = 2
    select name, name, id into :one.name, :this.field, :numbers[1, 2] from people where id = :one.id;
    select name, name into :names[i + 1], :fields[i] from people where id = :numbers[i, Len("x")];
    one.name + field + String(numbers[1, 2])         // => AdaAda1
    names[3] + fields[2]                             // => GraceGrace
    name_of(third, field)
    field                                            // => Edsger
    select count(*) into :i from people where id < :third;
    i                                                // => 2
end subroutine

public subroutine test_text_of_a_statement ()
    string text = "x"
    long n = 7
    start()
    select :text||'; :n ? -- ' /* it's :n; */ || name   -- and :n; isn't
      into :text                                        // nor :this;
      from people where id = :n % 2;
    text                                             // => x; :n ? -- Ada
    select (:n + 1) * 2 into :n;
    n                                                // => 16
end subroutine

public subroutine test_preview ()
    string name = "O'Neil"
    start()
    db.at_preview = "stop"
    update people set name = :name where id = 1;
    status()                                         // => The SQL command is stopped by SQLPreview event.
    String(sqlca.dbmscode) + " " + String(db.errors) // => -2 0
    if binds then name = "?" else name = "'O''Neil'"
    db.previewed = "update people set name = " + name + " where id = 1" // => true
    listed("select name from people where id = 1")   // => Ada
    execute immediate " ~r~n~tDELETE from people";
    db.previewed                                     // => DELETE from people
    db.kind = sqldelete                              // => true
end subroutine

public subroutine test_without_a_connection ()
    long id = 5
    transaction none
    start()
    disconnect;
    execute immediate "delete from people";
    status()                                         // => Transaction not connected
    select id into :id from people;
    String(db.errors) + String(id)                   // => 25
    delete from people using none;                   // fails 2
    select id into :id from people using none;       // fails 2
    execute immediate "" using none;                 // fails 2
end subroutine

public subroutine test_events_that_end_the_transaction ()
    long id = 5
    string deeds[] = {"disconnect", "destroy"}
    long i
    for i = 1 to 2
        start()
        db.at_preview = deeds[i]
        select id into :id from people where id = 1;
        start()
        db.at_error = deeds[i]
        select id, id into :id from people where id = 1;
        id                                           // => 5
    end for
    IsValid(db)                                      // => false
end subroutine
