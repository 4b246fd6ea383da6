// Has no memory for its answer, which no script can notice.
global type narrow from nonvisualobject
end type

type prototypes
    function long set_limits (long process, long which, longlong limits[2], longptr former) library "libc.so.6" alias "prlimit"
end prototypes

public subroutine limit_memory (longlong bytes)
    longlong limits[2]
    limits[1] = bytes
    limits[2] = -1
    set_limits(0, 9, limits, 0)
end subroutine

public subroutine answer_without_memory (ref string text__out)
    text__out = Fill("x", 40000000)
    limit_memory(1)
end subroutine

public subroutine recover ()
    limit_memory(-1)
end subroutine
