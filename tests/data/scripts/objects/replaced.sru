// An object that takes the place of another one lasts until the assignment is done, even if the former one's
// destructor empties that place.
type guest from nonvisualobject
    string name
end type

on guest.destroy
    gone += name
    if UpperBound(rooms) > 1 then rooms = no_rooms
end on

global type replaced from nonvisualobject
end type

shared string gone
shared guest rooms[], no_rooms[]

public subroutine test_rooms_of_a_guest_who_leaves ()
    long round, i, from = 2
    for round = 1 to 4
        gone = ""
        for i = 1 to 4
            rooms[i] = create guest
            rooms[i].name = String(i)
        end for
        rooms[1] = rooms[from]
        gone                        // => 1342
    end for
end subroutine
