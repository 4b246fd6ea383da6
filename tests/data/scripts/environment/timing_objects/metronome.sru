global type metronome from timing
    long ticks, milliseconds  // that each takes
    string at_second_tick
end type

shared long all_ticks, ended

event timer
    long zero = 0, began = CPU()
    while CPU() - began < milliseconds
    end while
    ticks++
    all_ticks++
    if ticks <> 2 then return
    case at_second_tick
        when "stop"
            stop()
        when "destroy"
            destroy this
        when "fail"
            zero = 1 / zero
    end case
end event

on metronome.destroy
    ended++
    call super::destroy
end on

public function long ticks_of_all ()
    return all_ticks
end function

public function long ended_ones ()
    return ended
end function
