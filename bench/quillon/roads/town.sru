global type town from nonvisualobject
    road ways[]
end type

public subroutine connect_to (long target, long length)
    road r
    r.target = target
    r.length = length
    ways[UpperBound(ways) + 1] = r
end subroutine
