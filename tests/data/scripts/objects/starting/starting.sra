// The constructors of global and shared objects find the other variables ready.
global early first
global early others[2], none[]
global wrapper wrapped
global long made = 10
global string names[], log = "begun"
global spot place
global phoenix bird

global type starting from application
    keeper kept
end type

type wrapper from structure
    early inner
end type

public subroutine test_globals ()
    made                                    // => 15
    log                                     // => begun12345
    first.rank < others[1].rank             // => true
    wrapped.inner.rank - first.rank         // => 3
    UpperBound(names)                       // => 5
    place.x                                 // => 5
    sqlca.connecttext                       // => 5
end subroutine

// Each makes one of the other's class as it ends, also when the run does.
public subroutine test_the_end ()
    bird = create phoenix
end subroutine
