global type lift from nonvisualobject
    long floor = 1, served, moved
    longlong total_time
    private passenger inside[]
    private long direction = 1
end type

public function passenger[] pick_up (passenger people[])
    passenger rest[]
    long i
    for i = 1 to UpperBound(people)
        if people[i].start_floor = floor and UpperBound(inside) < 8 then
            inside[UpperBound(inside) + 1] = people[i]
        else
            rest[UpperBound(rest) + 1] = people[i]
        end if
    end for
    return rest
end function

public subroutine let_off (long tick)
    passenger rest[]
    long i
    for i = 1 to UpperBound(inside)
        if inside[i].target = floor then
            served++
            total_time += tick - inside[i].since
        else
            rest[UpperBound(rest) + 1] = inside[i]
        end if
    end for
    inside = rest
end subroutine

public subroutine move (passenger people[])
    if UpperBound(inside) = 0 and UpperBound(people) = 0 then return
    if floor = 20 then direction = -1
    if floor = 1 then direction = 1
    floor += direction
    moved++
end subroutine
