global type cursors from sql_test
    long first_id = 2
    declare later cursor for
        select name from people where id >= :first_id order by id;
end type

private function string next_name ()
    string name
    fetch later into :name;
    return name
end function

public subroutine test_a_cursor_of_the_class ()
    long first_id = 1
    start()
    if first_id = 1 then open later;
    next_name() + next_name() + "." + next_name()    // => GraceEdsger.
    close later;
    status()                                         // => ok
end subroutine

// The names in its declaration are the ancestor's.
public subroutine test_declarations_of_an_ancestor ()
    long least_id = 1
    string name
    start()
    if least_id = 1 then open others;
    fetch others into :name;
    name + next_other()                              // => GraceEdsger
    close others;
    status()                                         // => ok
    prepare sqlsa from "select name from people where id = ?";
    execute asked using :least_id;
    fetch asked into :name;
    name + status()                                  // => Adaok
    close asked;
end subroutine

// `listed` has a cursor of this name, and each is the first of its entry.
public subroutine test_declarations_of_one_name ()
    long id
    declare rows cursor for select id from people order by id;
    start()
    open rows;
    listed("select name from people order by id")    // => Ada Grace Edsger
    fetch rows into :id;
    id                                               // => 1
end subroutine

public subroutine test_rows ()
    long least = 9, id
    string name, all
    declare named cursor for select id, name from people where id >= :least order by id;
    start()
    least = 2
    open named;
    least = 3
    fetch named into :id, :name;
    while sqlca.sqlstatus = 0
        update people set amount = :id where id = :id;
        all += String(id) + name
        fetch next named into :id, :name;
    end while
    status() + " " + all + " " + name                // => not found 2Grace3Edsger Edsger
    fetch named into :id, :name;
    status()                                         // => not found
    close named;
    open named;
    fetch named into :id, :name;
    id                                               // => 3
    db.errors                                        // => 0
end subroutine

public subroutine test_wrong_order ()
    long id
    string name
    declare ids cursor for select id from people order by id;
    declare broken cursor for select nothing from people;
    start()
    fetch ids into :id;
    status()                                         // => Cursor is not open
    close ids;
    status()                                         // => Procedure has not been executed or has no results
    open ids;
    fetch ids into :id;
    open ids;
    status()                                         // => Cursor is already open
    fetch ids into :id, :name;
    status()                                         // => Mismatch between retrieve columns and fetch columns
    fetch ids into :id;
    id                                               // => 2
    commit;
    fetch ids into :id;
    status()                                         // => Cursor is not open
    open broken;
    open broken;
    Pos(status(), "nothing") > 0                     // => true
end subroutine

public subroutine test_scrolling ()
    string name, all
    declare names cursor for select name from people order by id;
    start()
    open names;
    fetch last names into :name;
    all += name
    fetch prior names into :name;
    all += name
    fetch first names into :name;
    all += name
    fetch prior names into :name;
    all + " " + status()                             // => EdsgerGraceAda not found
    fetch names into :name;
    name                                             // => Ada
end subroutine

public subroutine test_event_that_closes_it ()
    long id
    string name
    declare ids cursor for select id from people order by id using db;
    start()
    open ids;
    db.at_error = "disconnect"
    fetch ids into :id, :name;
    fetch ids into :id;
    status()                                         // => Transaction not connected
    destroy db
    open ids;                                        // fails 2
end subroutine
