// Gives talks to rooms: as many as fit, the one that ends first goes first.
global type schedule from application
end type

type talk from structure
    long begins
    long ends
    int room
end type

event open
    talk talks[]
    long round, i, seed = 3, placed = 0, rooms = 0, used
    for round = 1 to 900
        for i = 1 to 200
            seed = Mod(seed * 421 + 1663, 7875)
            talks[i].begins = 480 + Mod(seed, 600)
            talks[i].ends = talks[i].begins + 15 + Mod(seed, 4) * 15
            talks[i].room = 0
        end for
        order_by_end(talks)
        placed += place(talks, 5)
        used = 0
        for i = 1 to UpperBound(talks)
            used = Max(used, talks[i].room)
        end for
        rooms += used
    end for
    MessageBox("", String(placed) + " talks in " + String(rooms) + " rooms")
end event

public subroutine order_by_end (ref talk talks[])
    long i, j
    talk moving
    for i = 2 to UpperBound(talks)
        moving = talks[i]
        j = i - 1
        while j >= 1
            if talks[j].ends <= moving.ends then exit
            talks[j + 1] = talks[j]
            j--
        end while
        talks[j + 1] = moving
    end for
end subroutine

public function long place (ref talk talks[], int rooms)
    long free_from[], i, placed = 0
    int room
    free_from[rooms] = 0
    for i = 1 to UpperBound(talks)
        for room = 1 to rooms
            if free_from[room] <= talks[i].begins then
                talks[i].room = room
                free_from[room] = talks[i].ends
                placed++
                exit
            end if
        end for
    end for
    return placed
end function
