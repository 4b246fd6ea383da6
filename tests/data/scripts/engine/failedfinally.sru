// A finally block goes on behind what has failed there, but calls nothing without its arguments.
type part from structure
end type

shared part parts[]
shared long calls, steps[2]

type worker from nonvisualobject
    double amount
    event type double renewed (ref part given, ref double at_once)
end type

event renewed
    part one
    calls++
    parts = {one, one}
end event

public function long renew (long step)
    try
        this.dynamic event renewed(parts[2], amount)
    catch (runtimeerror missing)
    end try
    return 1
end function

global type failedfinally from worker
end type

event renewed
    parts = null
end event

public function long renew (long step)
    long zero
    super::renew(steps[1])
    try
    finally
        super::event renewed(parts[1], amount)
    end try
    return 1 / zero
end function

public subroutine test_a_call_without_its_arguments ()
    renew(1)    // => error 1
    renew(1)    // => error 21
    renew(1)    // => error 21
    calls       // => 1
end subroutine
