// Long chains are walked, dropped and collected with little of the thread's stack.
// many objects
type node from nonvisualobject
    node next
    long number
end type

on node.create
    call super::create
    alive++
end on

on node.destroy
    alive--
    call super::destroy
end on

global type chains from nonvisualobject
end type

shared long alive = 0

private function node chain (long count)
    node first, made
    long i
    for i = 1 to count
        made = create node
        made.number = i
        made.next = first
        first = made
    end for
    return first
end function

public subroutine test_walking_lets_the_way_behind_go ()
    node n = chain(100000)
    long i, wrong = 0
    for i = 100000 to 50001 step -1
        if n.number <> i or alive <> i then wrong++
        n = n.next
    end for
    wrong                                   // => 0
    n = null
    alive                                   // => 0
end subroutine

public subroutine test_a_ring_is_collected ()
    node first = chain(100000), last
    last = first
    while last.number > 1
        last = last.next
    end while
    last.next = first
    last = null
    GarbageCollect()
    alive                                   // => 100000
    first = null
    GarbageCollect()
    alive                                   // => 0
end subroutine
