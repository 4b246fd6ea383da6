// It ticks on its own thread, and is left running.
global type worker from timing
    long ticks
end type

on worker.create
    call super::create
    start(0.01)
end on

event timer
    ticks++
end event

public function boolean has_ticked ()
    return ticks > 0
end function
