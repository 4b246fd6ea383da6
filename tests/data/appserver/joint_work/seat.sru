// Works in one of two databases, in the transactions of its clients.
global type seat from nonvisualobject
    event rests ovm_component_canbepooled
    private int is_for_others = 0
end type

event rests
    return is_for_others
end event

public subroutine leave_to_others ()
    sqlca.autocommit = false
    is_for_others = 1
end subroutine

public subroutine wait_for_commit ()
    sqlca.autocommit = false
end subroutine

private subroutine log_in (long database)
    if database = 1 then
        @FIRST@
    else
        @SECOND@
    end if
    sqlca.autocommit = true
    connect;
end subroutine

public function string prepare (long database)
    log_in(database)
    execute immediate "drop table if exists booked";
    execute immediate "create table booked (a integer unique deferrable initially deferred)";
    return status()
end function

// The connection ends with the call; what was done does not.
public function string book_and_leave (long number)
    string done = book(number)
    disconnect;
    return done
end function

public function string book (long number)
    insert into booked values (:number);
    return status()
end function

// Waits for whoever has changed the rows.
public function string change_all ()
    update booked set a = a;
    return status()
end function

public function string misbook ()
    insert into nowhere values (1);
    return status()
end function

public function int make_pool ()
    disconnect;
    return sqlca.SetTransPool(1, 100, 10)
end function

public subroutine open (long database)
    log_in(database)
end subroutine

public function string end_it (boolean commits)
    if commits then
        commit;
    else
        rollback;
    end if
    return status()
end function

public function long how_many ()
    long found
    select count(*) into :found from booked;
    return found
end function

public function int vote (string word)
    transactionserver host
    getcontextservice("TransactionServer", host)
    case word
        when "complete"
            return host.setcomplete()
        when "abort"
            return host.setabort()
        when "disable"
            return host.disablecommit()
    end case
    return host.enablecommit()
end function

public function string told ()
    transactionserver host
    getcontextservice("TransactionServer", host)
    return String(host.whichserver()) + String(host.isintxn()) + String(host.istxnaborted()) + String(host.issecurityenabled()) + String(host.iscallerinrole("root"))
end function

// Through another component, which takes part as well.
public function string book_by_other (long database, long number)
    transactionserver host
    seat other
    getcontextservice("TransactionServer", host)
    if host.createinstance(other, "bookings/seat") <> 0 then return "none"
    other.open(database)
    return other.book(number)
end function

// In a transaction of its own, while that of the client waits.
public function string work_apart ()
    corbacurrent current
    longptr suspended
    string told
    getcontextservice("CORBACurrent", current)
    current.init()
    suspended = current.suspendtransaction()
    current.begintransaction()
    current.committransaction(1)
    told = String(current.begintransaction())
    current.rollbacktransaction()
    current.resumetransaction(suspended)
    return told + String(current.getstatus())
end function

// The client's next call reaches another one, however it went.
public subroutine book_and_fail (long number)
    vote("complete")
    book(number)
    fail()
end subroutine

// No single byte holds the answer.
public function char book_in_euros (long number)
    vote("complete")
    book(number)
    return "€"
end function

public subroutine book_and_abort (long number)
    book(number)
    vote("abort")
end subroutine

public subroutine fail ()
    int zero
    zero = 1 / zero
end subroutine

private function string status ()
    if sqlca.sqlstatus = 0 then return ""
    return sqlca.messagetext
end function
