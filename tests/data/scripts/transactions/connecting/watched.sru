global type watched from transaction
    string told
    boolean ends_at_error
end type

event dberror
    told += "[" + String(code) + " " + sqlerrortext + "]"
    if ends_at_error then destroy this
    return 0
end event

public function string errors ()
    string all = told
    told = ""
    return all
end function

public subroutine commit_always ()
    autocommit = true
end subroutine

type prototypes
    function long twice (long n) procedure
end prototypes
