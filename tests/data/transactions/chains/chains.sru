// Has a ledger in its own session, two shared ones and one behind a connection.
global type chains from nonvisualobject
    ledger own, first, second, far
    connection link
    connectionlistener door
    string seen
end type

public subroutine begin (string nothing)
    witness = this
    own = create ledger
    SharedObjectRegister("ledger", "first")
    SharedObjectGet("first", first)
    SharedObjectRegister("ledger", "second")
    SharedObjectGet("second", second)
    door = create connectionlistener
    door.drivernameset("NamedPipes")
    door.applicationnameset("@NAME@")
    door.startlistening()
    link = create connection
    link.drivernameset("NamedPipes")
    link.applicationnameset("@NAME@")
    link.connecttoserver()
    link.createinstance(far)
    ledger nobody
    own.meet("m", nobody, first, second, far)
    first.meet("a", own, nobody, second, nobody)
    second.meet("b", own, first, nobody, nobody)
    far.meet("f", own, nobody, nobody, nobody)
end subroutine

public subroutine work (string steps)
    own.post work(steps)
end subroutine

// When the program hears that an event has failed.
public subroutine look ()
    seen = String(own.unsaved()) + " " + String(first.unsaved()) + " " + String(second.unsaved()) + " " + String(far.unsaved())
end subroutine

public function string seen_then ()
    return seen
end function

public function string rows ()
    return own.rows() + first.rows() + second.rows() + far.rows()
end function

public subroutine finish (string nothing)
    link.disconnectserver()
    door.stoplistening()
    own.have_insert(second, first)
    own.leave()
end subroutine
