global type timing_objects from nonvisualobject
    string trail
end type

private function metronome started (string at_second_tick)
    metronome made = create metronome
    made.at_second_tick = at_second_tick
    made.start(0.01)
    return made
end function

// Until all metronomes together have ticked so much more often.
private subroutine await (long ticks)
    metronome counter = create metronome
    long goal = counter.ticks_of_all() + ticks
    while counter.ticks_of_all() < goal and CPU() < 60000
        Yield()
    end while
end subroutine

public subroutine test_start_and_stop ()
    metronome m = create metronome
    double unknown = null
    m.stop()              // => integer -1
    m.start(0)            // => integer -1
    m.start(-1)           // => integer -1
    m.start(4294968)      // => integer -1
    m.start(unknown)      // => integer -1
    m.running             // => boolean false
    m.start(4294967)      // => integer 1
    m.start(0.01)         // => integer -1
    m.running             // => boolean true
    m.interval = 4294967  // => boolean true
    m.stop()              // => integer 1
    m.running             // => boolean false
    m.start(0.01)         // => integer 1
    await(3)
    m.stop()              // => integer 1
    m.ticks >= 3          // => boolean true
end subroutine

public subroutine test_stopped_and_destroyed_ones_are_silent ()
    metronome stopping = started("stop"), ending = started("destroy"), ended = started("")
    destroy ended
    metronome witness = started("")
    while witness.ticks < 5 and CPU() < 60000
        await(1)
    end while
    witness.stop()
    stopping.ticks   // => long 2
    IsValid(ending)  // => boolean false
    Yield()          // => boolean false
end subroutine

public subroutine test_a_running_one_needs_no_variable ()
    metronome counter = create metronome
    long ticks = counter.ticks_of_all(), ended = counter.ended_ones()
    metronome forgotten = started("stop")
    forgotten = null
    counter.ended_ones() - ended    // => long 0
    while counter.ended_ones() = ended and CPU() < 60000
        Yield()
    end while
    counter.ticks_of_all() - ticks  // => long 2
end subroutine

public subroutine test_errors_reach_the_script_that_yields ()
    metronome failing = started("fail")
    await(2)  // fails 1
    failing.stop()  // => integer 1
end subroutine

public subroutine note (string step)
    long zero = 0
    trail += step
    if step = "a" then this.post note("c")
    if step = "!" then zero = 1 / zero
end subroutine

public subroutine test_yield_runs_posted_calls ()
    this.post note("a")
    this.post note("b")
    Yield()  // => boolean true
    trail    // => ab
    this.post note("!")
    this.post note("d")
    Yield()  // => error 1
    trail    // => abc!
    Yield()  // => boolean true
    trail    // => abc!d
end subroutine

public subroutine test_yield_comes_back_beside_a_timer_that_always_has_work ()
    metronome busy = create metronome
    busy.milliseconds = 15
    busy.start(0.01)
    await(5)
    busy.stop()  // => integer 1
end subroutine

// The end of the run stops it.
public subroutine test_one_may_be_left_running ()
    timing plain = create timing
    plain.start(0.01)  // => integer 1
end subroutine
