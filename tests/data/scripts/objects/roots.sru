// A collection leaves what a script can still reach, however it does.
type ring from nonvisualobject
    ring next
    long number = 7
end type

on ring.create
    call super::create
    alive++
end on

on ring.destroy
    alive--
    call super::destroy
end on

type part from structure
    long number = 3
end type

type whole from structure
    part parts[3]
end type

global type roots from nonvisualobject
    any kept
end type

shared long alive = 0
shared any common

// Nothing but a collection ends it.
private function ring new_ring ()
    ring made = create ring
    made.next = made
    return made
end function

private function long left_after_collection ()
    GarbageCollect()
    return alive
end function

private function long sum (ring first, long second)
    return first.next.number + second
end function

private function long through_reference (ref ring next)
    return left_after_collection() + next.number
end function

private function long in_list (ring rings[], long second)
    return rings[1].next.number + rings[2].next.number + second
end function

public subroutine test_variables_of_type_any ()
    any local = new_ring(), items[]
    ring rings[] = {new_ring()}
    items[2] = new_ring()
    items[3] = rings
    rings[1] = null
    kept = new_ring()
    common = new_ring()
    left_after_collection()                 // => 5
    local = 1
    items = null
    kept = "text"
    common = null
    left_after_collection()                 // => 0
end subroutine

public subroutine test_operands_of_an_outer_routine ()
    sum(new_ring(), left_after_collection())                      // => 8
    in_list({new_ring(), new_ring()}, left_after_collection())    // => 16
    through_reference(new_ring().next)                            // => 8
    left_after_collection()                                       // => 0
end subroutine

public subroutine test_a_chain_that_grows ()
    ring first = create ring, n
    long i
    n = first
    for i = 1 to 300
        n.next = create ring
        n = n.next
        new_ring()
    end for
    left_after_collection()                 // => 301
    for i = 1 to 300
        first = first.next
    end for
    first = n                               // => true
    alive                                   // => 1
end subroutine

public subroutine test_arrays_that_are_being_made ()
    whole nested
    part bounded[3], growing[], more[4]
    growing[3].number = 4
    more = growing
    nested.parts[1].number                  // => 3
    bounded[1].number                       // => 3
    growing[1].number                       // => 3
    more[1].number + more[3].number + more[4].number  // => 10
end subroutine
