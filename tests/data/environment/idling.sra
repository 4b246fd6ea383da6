global type idling from application
    long idle_events
end type

event idle
    idle_events++
end event

public function int arm ()
    return Idle(5)
end function

public function boolean was_idle ()
    Yield()
    return idle_events > 0
end function
