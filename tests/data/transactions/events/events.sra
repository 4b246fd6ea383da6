// Works over many events, a letter for each step:
//
//     i inserts a row, c commits, x fails
//     [...] runs as an event of its own while a response window is open
global type events from application
    long row, next_level
    string next_steps
    question asked[]
end type

event systemerror
end event

public subroutine log_in (string nothing)
    @CONNECTION@
    connect;
end subroutine

public subroutine begin (string steps)
    this.post work(steps, 1)
end subroutine

public subroutine work (string steps, long level)
    int at, zero
    try
        for at = 1 to Len(steps)
            case Mid(steps, at, 1)
                when "i"
                    row++
                    insert into marks values (:row);
                when "c"
                    commit;
                when "x"
                    zero = 1 / zero
                when "["
                    question next
                    next_steps = Mid(steps, at + 1, Pos(steps, "]") - at - 1)
                    next_level = level + 1
                    at = Pos(steps, "]")
                    Open(next)
            end case
        end for
    finally
        if UpperBound(asked) >= level then
            if IsValid(asked[level]) then asked[level].post leave()
        end if
    end try
end subroutine
