// Has a ledger in each kind of host.
global type endings from nonvisualobject
    string host
    connection link
    connectionlistener door
    corbacurrent current
    ledger book
    oletxnobject bench
end type

public subroutine begin (string kind)
    host = kind
    case host
        when "script", "event"
            book = create ledger
        when "shared", "posted"
            SharedObjectRegister("ledger", host)
            SharedObjectGet(host, book)
        when "connection"
            door = create connectionlistener
            door.drivernameset("NamedPipes")
            door.applicationnameset("@NAME@")
            door.startlistening()
            link = create connection
            link.drivernameset("NamedPipes")
            link.applicationnameset("@NAME@")
            link.connecttoserver()
            link.createinstance(book)
        when "served"
            bench = create oletxnobject
            bench.newobject("@CLASS@")
        else
            link = create connection
            link.drivernameset("AppServer")
            link.locationnameset("iiop://0:0")
            link.applicationnameset("books")
            link.useridset("root")
            link.connecttoserver()
            link.createinstance(book)
            getcontextservice("CORBACurrent", current)
            current.init(link)
    end case
end subroutine

// Its errors are caught here, but for what was posted.
public subroutine work (string steps)
    if host = "posted" then
        long before = book.called()
        book.post work(steps)
        while book.called() = before
        end while
        return
    end if
    if host = "event" then
        book.post work(steps)
        return
    end if
    try
        any nothing
        if host = "served" then
            bench.work(steps)
            return
        end if
        if Pos(steps, "q") > 0 then nothing = book.give(steps) else book.work(steps)
    catch (runtimeerror e)
    catch (oops thrown)
    end try
end subroutine

public subroutine begin_joint_work (string nothing)
    if host = "joint" then current.begintransaction()
end subroutine

public subroutine end_joint_work (string nothing)
    if host = "joint" then current.committransaction(1) else bench.commit()
end subroutine

public subroutine finish (string nothing)
    destroy book
    destroy bench
    if IsValid(link) then link.disconnectserver()
    if IsValid(door) then door.stoplistening()
    if host = "shared" or host = "posted" then SharedObjectUnregister(host)
end subroutine
