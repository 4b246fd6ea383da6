global type worker from nonvisualobject
end type

public subroutine work ()
    @CONNECTION@
    connect;
    insert into marks values (1, null);
end subroutine

public subroutine work_and_fail ()
    int zero
    work()
    zero = 1 / zero
end subroutine

public subroutine work_and_halt ()
    work()
    halt
end subroutine

// Until somebody ends it.
public subroutine linger ()
    work()
    while true
        Yield()
    end while
end subroutine

// Answers when that has begun.
public function boolean is_at_work ()
    return true
end function
