// Two objects of the class seat (booking/seat.sru) in one transaction.
global type bookings from nonvisualobject
    oletxnobject work
    oleobject one, other
end type

private subroutine begin_work ()
    work = create oletxnobject
    work.newobject("@CLASS@")
    one = create oleobject
    one.setautomationpointer(work)
    work.newobject("@CLASS@")
end subroutine

public subroutine test_all_or_nothing ()
    begin_work()
    one.book(1) = ""                            // => boolean true
    work.book(2) = ""                           // => boolean true
    work.commit()                               // => integer 1
    begin_work()
    one.book(3)
    work.refused("statement") <> ""             // => boolean true
    work.commit()                               // => integer -1
    begin_work()
    one.book(4)
    work.book(5)
    work.abort()                                // => integer 1
end subroutine

// The program ends before its work does.
public subroutine test_unfinished ()
    begin_work()
    one.book(6)
    work.book(7)
end subroutine
