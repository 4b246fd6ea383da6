global type connecting from nonvisualobject
    watched db
end type

// An empty table; a row must name another one by the time of the commit.
private subroutine start ()
    db = create watched
    db.connecttext = "shop.db"
    connect using db;
    execute immediate "drop table if exists t" using db;
    execute immediate "create table t (a integer primary key, b references t deferrable initially deferred)" using db;
    commit using db;
    status(db)                               // => 0 0 0
end subroutine

private function string status (transaction it)
    return Trim(String(it.sqlstatus) + " " + String(it.dbmscode) + " " + String(it.rowcount) + " " + it.messagetext)
end function

private function long committed ()
    long rows
    sqlca.connecttext = "shop.db"
    connect;
    select count(*) into :rows from t;
    disconnect;
    return rows
end function

public subroutine test_connecting_once ()
    db = create watched
    commit using db;
    status(db)                               // => -1 0 0 Transaction not connected
    disconnect using db;
    db.DBHandle()                            // => longptr 0
    Len(db.errors()) = 3 * Len("[-1 Transaction not connected]")  // => true
    db.twice(1)                              // => error 709
    db.errors()                              // => [-1 Transaction not connected]

    db.connecttext = "no/such/folder.db"
    connect using db;
    status(db)                               // => "-1 14 0 connect failed: there is no folder no/such"
    db.errors()                              // => "[14 connect failed: there is no folder no/such]"

    db.connecttext = "shop.db"
    connect using db;
    status(db) + " " + db.returndata         // => 0 0 0 SQLite
    longptr handle = db.DBHandle()
    handle <> 0 and handle <> db.DBHandle(1) // => true
    connect using db;
    db.errors()                              // => [-4 Transaction already connected]
    db.DBHandle() = handle                   // => true
    uint unknown
    unknown = null
    IsNull(db.DBHandle(unknown))             // => true
    db.twice(1)                              // => error 7
    db.SetTransPool(1, 1, 0)                 // => -1

    destroy db
    connect using db;                        // fails 2
end subroutine

public subroutine test_a_commit_that_fails_says_so ()
    start()
    insert into t values (1, 99) using db;
    commit using db;
    status(db)                               // => -1 19 0 FOREIGN KEY constraint failed (19)
    insert into t values (1, 99) using db;
    db.autocommit = true
    status(db)                               // => -1 19 0 FOREIGN KEY constraint failed (19)
    db.autocommit = false
    insert into t values (1, 99) using db;
    db.errors() <> ""                        // => true
    disconnect using db;
    db.sqlstatus                             // => -1
    db.errors()                              // => [19 FOREIGN KEY constraint failed (19)]
    committed()                              // => 0

    connect using db;
    insert into t values (1, 99) using db;
    db.ends_at_error = true
    disconnect using db;
    IsValid(db)                              // => false
end subroutine

public subroutine test_a_failure_is_told_behind_its_event ()
    logging it = create logging
    it.connecttext = ":memory:"
    connect using it;
    execute immediate "create table log (line text)" using it;
    insert into nowhere values (1) using it;
    status(it)                               // => -1 1 0 no such table: nowhere (1)
    it.mark = 7
    insert into nowhere values (1) using it;
    status(it)                               // => -1 1 7 no such table: nowhere (1)
    long lines
    select count(*) into :lines from log using it;
    lines                                    // => 2
    it.forgives = true
    insert into nowhere values (1) using it;
    it.sqlstatus                             // => 0
    it.forgives = false
    execute immediate "drop table log" using it;
    it.fired = 0
    insert into nowhere values (1) using it;
    it.fired                                 // => 1
    status(it)                               // => -1 1 7 no such table: nowhere (1)
end subroutine

public subroutine test_a_preview_that_fails_refuses ()
    start()
    strict it = create strict
    it.connecttext = "shop.db"
    connect using it;
    insert into t values (1, null) using it;
    delete from t using it;                  // fails 1
    it.sqlstatus                             // => -1
    it.shown                                 // => 2
    disconnect using it;
    committed()                              // => 1
end subroutine

private function transaction chosen (string name)
    return db
end function

public subroutine test_the_transaction_may_be_any_expression ()
    transaction list[]
    connecting own = this
    long a, i = 1
    start()
    list[2] = db
    insert into t values (1, null) using list[i + 1];
    insert into t (a) values (2) using chosen("a;b (");
    update t set b = 1 where a = 2 using own.chosen("x") ;
    select count(*) into :a from t join (select a from t) using (a) where b = 1 using list [ 2 ];
    a                                        // => 1
    select count(*) into :a from t join (select a from t) using (a) using this.db;
    a                                        // => 2
    delete from t using own.db;
    db.rowcount                              // => 2
    sqlca.connecttext = "shop.db"
    connect;
    select count(*) into :a from t join (select a from t) using (a);
    disconnect;
    sqlca.sqlstatus                          // => 0
end subroutine

public subroutine test_autocommit ()
    long a
    declare rows cursor for select a from t using db;
    start()
    insert into t values (1, null) using db;
    open rows;
    committed()                              // => 0
    db.commit_always()
    committed()                              // => 1
    fetch rows into :a;
    db.messagetext                           // => Cursor is not open
    insert into t values (2, null) using db;
    committed()                              // => 2
    db.autocommit = false
    insert into t values (3, null) using db;
    rollback using db;
    committed()                              // => 2
end subroutine

public subroutine test_the_end_of_a_connection_commits ()
    start()
    insert into t values (1, null) using db;
    disconnect using db;
    committed()                              // => 1
    connect using db;
    insert into t values (2, null) using db;
    db = null
    committed()                              // => 2

    careless other = create careless
    other.connecttext = "shop.db"
    connect using other;
    insert into t values (3, null) using other;
    destroy other
    committed()                              // => 3

    start()
    db.databaseparameters = "CommitOnDisconnect=No"
    insert into t values (1, null) using db;
    disconnect using db;
    committed()                              // => 0
end subroutine

public subroutine test_over_the_connection_of_another ()
    start()
    execute immediate "create temporary table own as select 7 a" using db;
    commit using db;
    long a
    transaction guest = create transaction
    guest.connection = db.DBHandle()
    connect using guest;
    select a into :a from own using guest;
    disconnect using guest;
    a                                        // => 7
    select a + 1 into :a from own using db;
    a                                        // => 8
    destroy db
end subroutine

private subroutine visit (string way)
    transaction guest = create transaction
    guest.connection = db.DBHandle()
    connect using guest;
    if way = "read" then
        long rows
        select count(*) into :rows from t using guest;
        return
    end if
    insert into t values (2, null) using guest;
    if way = "commit" then
        commit using guest;
    elseif way = "rollback" then
        rollback using guest;
    elseif way = "disconnect" then
        disconnect using guest;
    elseif way = "fail" then
        throw create runtimeerror
    end if
end subroutine

// Both have one transaction. What a reader leaves open is not his.
private function string visited (string way)
    start()
    insert into t values (1, null) using db;
    try
        visit(way)
    catch (runtimeerror caught)
        way = ""
    end try
    insert into t values (3, null) using db;
    string all = String(db.sqlstatus)
    commit using db;
    return all + " " + String(db.sqlstatus) + " " + String(committed())
end function

public subroutine test_guests_in_the_transaction_of_another ()
    visited("read")                          // => 0 0 2
    visited("commit")                        // => 0 0 3
    visited("rollback")                      // => 0 0 1
    visited("disconnect")                    // => 0 0 3
    visited("end")                           // => 0 0 3
    visited("fail")                          // => -1 -1 0
    destroy db
end subroutine

public subroutine test_a_guest_with_autocommit ()
    start()
    string mistakes
    transaction guest = create transaction
    guest.connection = db.DBHandle()
    guest.autocommit = true
    connect using guest;
    insert into t values (1, null) using guest;
    committed()                              // => 1
    datastore journal = create datastore
    journal.Create("update t~nretrieve~nselect a from t;~nend retrieve~nlong a key", mistakes)
    journal.SetTransObject(guest)

    // While the other one has work open, he takes part in it.
    insert into t values (2, null) using db;
    insert into t values (3, null) using guest;
    journal.SetItem(journal.InsertRow(0), "a", 4)
    journal.Update()                         // => 1
    committed()                              // => 1
    rollback using db;
    committed()                              // => 1
    journal.ModifiedCount()                  // => 1
    journal.Update()                         // => 1
    committed()                              // => 2
    disconnect using guest;
    destroy db
end subroutine

public subroutine test_pool ()
    long a
    sqlca.SetTransPool(2, 1, 10)             // => -1
    sqlca.SetTransPool(0, 1, 10)             // => -1
    sqlca.SetTransPool(1, 2, 0)              // => 1
    transaction all[] = {create transaction, create transaction, create transaction}, each
    for a = 1 to 3
        each = all[a]
        each.connecttext = ":memory:"
        connect using each;
        execute immediate "create table own as select " + String(a) + " a" using each;
    end for
    connect using each;
    status(each)                             // => -1 999 0 Transaction not connected. Transaction Pool limit exceeded

    // Only the last to come back is kept, being within the minimum.
    destroy all[1]
    destroy all[2]
    connect using each;
    select a into :a from own using each;
    a                                        // => 2
    sqlca.connecttext = ":memory:"
    connect;
    select a into :a from own;
    sqlca.sqlstatus                          // => -1
end subroutine

public subroutine test_comments_and_new_keys ()
    long key
    start()
    insert into t (b) values (null) using db /* note; */;
    status(db)                               // => 0 0 1
    insert into t (b) values (null) using db -- the shop's
        // the last word
        ;
    select last_insert_rowid() into /* the key */ :key using db;
    key                                      // => 2
    status(db)                               // => 0 0 1
    disconnect using db;
end subroutine
