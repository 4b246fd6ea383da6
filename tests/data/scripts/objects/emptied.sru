// What SetNull empties keeps its type, and lets go of its object at once.
type guest from nonvisualobject
end type

event destructor
    left_ones++
end event

global type emptied from nonvisualobject
    private guest rooms[]
    private long numbers[]
end type

shared long left_ones = 0

private subroutine move_in (long room)
    guest g
    g = create guest
    rooms[room] = g
end subroutine

public subroutine test_items_of_private_arrays ()
    long i
    for i = 1 to 4
        move_in(1)
        SetNull(rooms[1])
    end for
    left_ones               // => 4
    rooms[1] = create guest
    ClassName(rooms[1])     // => guest
    numbers[1] = 3
    SetNull(numbers[1])
    numbers[1] = 7.75
    String(numbers[1])      // => 7
end subroutine
