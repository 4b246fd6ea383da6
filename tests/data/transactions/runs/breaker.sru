// Ends the run while other scripts wait.
global type breaker from timing
    string how
    worker book
    boolean is_over
end type

event timer
    case how
        when "timer"
            stop()
            book.work()
            runs.fail()
        when "beside"
            stop()
            is_over = true
            suicide short = create suicide
        when "late"
            book.work()
            halt
        when "above"
            insert into marks values (2, null);
            halt
        when "interrupted"
            halt
        when "restart"
            FileClose(FileOpen("restarted", fileline, filewrite))
            Restart()
    end case
end event
