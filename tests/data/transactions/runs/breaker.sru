// Ends the run while other scripts wait.
global type breaker from timing
    string how
    worker book
end type

event timer
    case how
        when "timer"
            stop()
            book.work()
            runs.fail()
        when "late"
            book.work()
            halt
        when "interrupted"
            halt
        when "restart"
            FileClose(FileOpen("restarted", fileline, filewrite))
            Restart()
    end case
end event
