// Ends in the way that its command line names, with a row that nobody has committed.
global type runs from application
end type

event open
    string how = CommandParm()
    worker other
    if how = "share" then
        SharedObjectRegister("worker", "other")
        SharedObjectGet("other", other)
    else
        other = create worker
    end if
    other.work()
    case how
        when "refuse"
            insert into marks values (2, 99);
        when "share"
            fail()
        when "halt"
            halt
        when "close"
            halt close
    end case
end event

event close
    if CommandParm() = "close" then fail()
end event

public subroutine fail ()
    int zero
    zero = 1 / zero
end subroutine
