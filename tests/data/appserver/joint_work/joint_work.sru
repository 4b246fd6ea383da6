// A client of two components, each with a database of its own.
global type joint_work from nonvisualobject
    connection link
    corbacurrent current
    seat one, other
end type

private function string counted ()
    seat first, second
    string told
    link.createinstance(first)
    link.createinstance(second)
    first.open(1)
    second.open(2)
    told = String(first.how_many()) + " " + String(second.how_many())
    destroy first
    destroy second
    return told
end function

private subroutine take_seats ()
    link.createinstance(one)
    link.createinstance(other)
    one.open(1)
    other.open(2)
end subroutine

private subroutine book (long first, long second)
    current.begintransaction()
    one.book(first)
    other.book(second)
end subroutine

public function long commit_after_error ()
    current.begintransaction()
    one.book(1)
    try
        one.fail()
    catch (dividebyzeroerror e)
    end try
    return current.committransaction(1)
end function

public subroutine test_begin ()
    getcontextservice("CORBACurrent", current) // => 1
    current.begintransaction() // => false
    current.getstatus() // => -1
    current.init() // => -2
    link = create connection
    link.drivernameset("AppServer")
    link.locationnameset("@LOCATION@")
    link.applicationnameset("bookings")
    link.useridset("root")
    current.init(link) // => -2
    link.connecttoserver() // => 0
    current.init(link) // => 0
    current.getstatus() // => 7
    current.committransaction(1) // => -2
    link.createinstance(one)
    link.createinstance(other)
    one.prepare(1) // => ""
    other.prepare(2) // => ""
    one.told() // => "1falsefalsetruetrue"
end subroutine

public subroutine test_both_commit ()
    current.begintransaction() // => true
    current.begintransaction() // => false
    current.getstatus() // => 1
    current.gettransactionname() <> "" // => true
    one.book(1) // => ""
    other.book(1) // => ""
    one.told() // => "1truefalsetruetrue"
    one.end_it(true) // => "The client of the component ends the transaction"
    counted() // => "0 0"
    current.committransaction(1) // => 0
    current.getstatus() // => 7
    counted() // => "1 1"
    one.book(2) // => ""
    counted() // => "2 1"
end subroutine

public subroutine test_none_commits ()
    book(3, 3)
    current.rollbacktransaction() // => 0
    counted() // => "2 1"
    book(3, 3)
    other.vote("disable") // => 1
    current.committransaction(1) // => -1
    counted() // => "2 1"
    book(3, 3)
    one.end_it(false) // => ""
    current.committransaction(1) // => -1
    counted() // => "2 1"
    book(3, 3)
    try
        one.fail()
    catch (dividebyzeroerror e)
    end try
    current.getstatus() // => 2
    current.committransaction(1) // => -1
    counted() // => "2 1"
    book(3, 3)
    other.misbook() <> "" // => true
    one.told() // => "1truefalsetruetrue"
    other.told() // => "1truetruetruetrue"
    current.committransaction(1) // => -1
    counted() // => "2 1"
    book(3, 3)
    current.rollbackonly() // => 0
    current.getstatus() // => 2
    current.committransaction(1) // => -1
    counted() // => "2 1"
end subroutine

public subroutine test_databases_refuse ()
    book(1, 3)
    current.committransaction(1) // => -1
    counted() // => "2 1"
    book(4, 1)
    current.committransaction(1) // => -5
    counted() // => "3 1"
end subroutine

public subroutine test_disconnected_work_waits ()
    current.begintransaction()
    one.book_and_leave(5) // => ""
    destroy one
    other.book(5)
    counted() // => "3 1"
    current.committransaction(1) // => 0
    counted() // => "4 2"
    destroy other
    take_seats()
end subroutine

public subroutine test_components_call_others ()
    current.begintransaction()
    one.book_by_other(2, 6) // => ""
    counted() // => "4 2"
    current.committransaction(1) // => 0
    counted() // => "4 3"
end subroutine

public subroutine test_suspended ()
    longptr number
    current.begintransaction()
    one.book(7)
    number = current.suspendtransaction()
    current.getstatus() // => 7
    one.book(8) // fails 94
    current.resumetransaction(number + 1) // => -2
    current.resumetransaction(0) // => -1
    current.resumetransaction(number) // => 0
    current.resumetransaction(number) // => -2
    current.committransaction(1) // => 0
    counted() // => "5 3"
end subroutine

public subroutine test_components_work_apart ()
    current.begintransaction()
    one.work_apart() // => "true1"
    current.rollbacktransaction() // => 0
end subroutine

public subroutine test_time_limit ()
    current.settimeout(1) // => true
    book(9, 9)
    Sleep(2)
    current.committransaction(1) // => -1
    counted() // => "5 3"
    one.book(9) // => ""
    counted() // => "6 3"
    link.createinstance(other)
    other.open(1)
    current.begintransaction()
    one.change_all() // => ""
    other.change_all() // => ""
    current.committransaction(1) // => -1
end subroutine

public subroutine test_pooled_work_is_done ()
    link.createinstance(other)
    other.open(1)
    other.leave_to_others()
    other.book(10) // => ""
    one.how_many() // => 6
    destroy other
    one.how_many() // => 7
end subroutine

public subroutine test_half_done_work_is_taken_back ()
    link.createinstance(other)
    other.open(1)
    other.leave_to_others()
    other.book_and_fail(11) // fails 1
    one.how_many() // => 7
    other.open(1)
    other.leave_to_others()
    other.book_and_abort(11)
    one.how_many() // => 7
    other.open(1)
    other.leave_to_others()
    other.book_in_euros(11) // fails 94
    one.how_many() // => 7
    other.open(1)
    other.leave_to_others()
    other.book(12) // => ""
    other.fail() // fails 1
    destroy other
    one.how_many() // => 7
    link.createinstance(other)
    other.open(1)
    other.leave_to_others()
    other.book(13) // => ""
    other.vote("disable") // => 1
    destroy other
    one.how_many() // => 7
end subroutine

public subroutine test_the_last_commit_may_be_refused ()
    int i
    for i = 1 to 2
        link.createinstance(other)
        other.open(1)
        if i = 1 then other.wait_for_commit() else other.leave_to_others()
        other.book(14) // => ""
        other.book(14) // => ""
        destroy other // fails 94
        one.how_many() // => 7
    end for
end subroutine

public subroutine test_components_share_a_pool ()
    seat next
    link.createinstance(other)
    other.make_pool() // => 1
    link.createinstance(next)
    next.make_pool() // => 1
    next.open(1)
    next.how_many() // => 7
end subroutine
