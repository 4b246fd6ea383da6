// What a script adds to a class of an extension.
global type clerk from worker
    long heard = 1
end type

event told (long value)
    heard = heard * value
end event

event constructor
    heard = heard + 1
end event

public function long answer (long value)
    if value < 0 then
        destroy this
        return value
    end if
    return value * 10 + workers()
end function

public subroutine fails () throws problem
    throw create problem
end subroutine
