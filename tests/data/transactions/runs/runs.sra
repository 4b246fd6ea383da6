// Ends in the way that its command line names, with a row that nobody has committed.
global type runs from application
end type

event open
    string how = CommandParm()
    worker other
    breaker alarm
    if FileExists("restarted") then return
    if how = "share" or how = "stopped" or how = "halted" or Pos(how, "half") = 1 then
        SharedObjectRegister("worker", "other")
        SharedObjectGet("other", other)
    else
        other = create worker
    end if
    case how
        when "stopped"
            other.post linger()
            other.is_at_work()
        when "halted"
            try
                other.work_and_halt()
            catch (runtimeerror e)
            end try
        when "half"
            other.work_and_fail()
        when "half_caught", "half_cut"
            try
                other.work_and_fail()
            catch (runtimeerror half)
            end try
            if how = "half_cut" then
                alarm = create breaker
                alarm.how = "interrupted"
                alarm.start(0.01)
                while true
                    Yield()
                end while
            end if
        when "posted"
            this.post work_and_fail(other)
        when "timer", "interrupted", "restart", "late", "beside", "above"
            if how <> "timer" and how <> "late" then other.work()
            alarm = create breaker
            alarm.how = how
            alarm.book = other
            alarm.start(0.01)
            while how <> "timer" and not alarm.is_over
                Yield()
            end while
        else
            other.work()
    end case
    case how
        when "refuse"
            insert into marks values (2, 99);
        when "share", "caught"
            fail()
        when "halt"
            halt
        when "close"
            halt close
        when "broken"
            suicide short = create suicide
    end case
end event

event close
    if CommandParm() = "close" then fail()
end event

@SYSTEMERROR@

public subroutine work_and_fail (worker other)
    other.work()
    fail()
end subroutine

public subroutine fail ()
    int zero
    zero = 1 / zero
end subroutine
