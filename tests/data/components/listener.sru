// Its events note what they are told, and answer what the test wants.
global type listener from nonvisualobject
    string heard
    exceptionaction wanted
    boolean throws
end type

event error (uint number, readonly string text, readonly string groupname, readonly string objectname, readonly string routinename, readonly uint line, ref exceptionaction action, ref any result)
    long zero
    heard = String(number) + " " + text + " " + groupname
    if throws then zero = 1 / zero
    action = wanted
    result = "another value"
end event

event externalexception (ulong resultcode, ulong exceptioncode, readonly string source, readonly string description, readonly string helpfile, readonly ulong helpcontext, ref exceptionaction action, ref any result)
    heard = String(resultcode) + " " + String(exceptioncode) + " " + source + " " + description + " " + helpfile + " " + String(helpcontext)
    action = wanted
    result = this
end event

public function string last ()
    return heard
end function

public subroutine fail ()
    wanted = exceptionfail
end subroutine

public subroutine ignore ()
    wanted = exceptionignore
end subroutine

public subroutine retry ()
    wanted = exceptionretry
end subroutine

public subroutine substitute ()
    wanted = exceptionsubstitutereturnvalue
end subroutine

public subroutine throw_instead ()
    throws = true
end subroutine
