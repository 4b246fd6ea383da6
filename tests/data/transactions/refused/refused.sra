// Ends a transaction object in the way that its command line names. The database refuses what it has left open.
global type refused from application
end type
global transaction kept

event open
    string how = CommandParm()
    worker other
    case how
        when "local"
            work()
        when "ring"
            work_in_ring()
        when "destroy", "replaced", "global", "disconnect"
            kept = create transaction
            fill(kept)
            if how = "destroy" then destroy kept
            if how = "replaced" then kept = create transaction
            if how = "disconnect" then disconnect using kept;
        when "sqlca"
            fill(sqlca)
        when "guest"
            fill(sqlca)
            visit()
            insert into marks values (1);   // fails, since what was before it is lost
            commit;
        when "shared", "shared_end"
            SharedObjectRegister("worker", "other")
            SharedObjectGet("other", other)
            other.work()
            if how = "shared" then SharedObjectUnregister("other")
    end case
end event

public subroutine fill (transaction own)
    @OWN@
    connect using own;
    insert into marks values (1) using own;
    insert into promises values (99) using own;
end subroutine

public subroutine work ()
    transaction own = create transaction
    fill(own)
end subroutine

private subroutine work_in_ring ()
    ring one = create ring, other = create ring
    one.next = other
    other.next = one
    one.own = create transaction
    fill(one.own)
end subroutine

// Over the connection of another one, whose work is lost with this.
private subroutine visit ()
    transaction own = create transaction
    own.connection = sqlca.DBHandle()
    connect using own;
    insert into marks values (1) using own;
end subroutine
