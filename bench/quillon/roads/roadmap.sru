global type roadmap from nonvisualobject
    town towns[]
    private long seed = 4711
end type

private function long chance (long limit)
    seed = Mod(seed * 421 + 54773, 259200)
    return Mod(seed, limit) + 1
end function

public subroutine build (long count)
    long i, k, other, length
    for i = 1 to count
        towns[i] = create town
    end for
    for i = 1 to count
        for k = 1 to 3
            other = chance(count)
            length = chance(90) + 10
            towns[i].connect_to(other, length)
            towns[other].connect_to(i, length)
        end for
    end for
end subroutine

public function long[] distances (long start)
    long result[], i, length
    boolean done[]
    waiting queue
    road next
    town here
    for i = UpperBound(towns) to 1 step -1
        result[i] = -1
        done[i] = false
    end for
    queue = create waiting
    result[start] = 0
    queue.push(start, 0)
    while not queue.is_empty()
        next = queue.pop()
        if done[next.target] then continue
        done[next.target] = true
        here = towns[next.target]
        for i = 1 to UpperBound(here.ways)
            length = next.length + here.ways[i].length
            if result[here.ways[i].target] < 0 or length < result[here.ways[i].target] then
                result[here.ways[i].target] = length
                queue.push(here.ways[i].target, length)
            end if
        end for
    end while
    return result
end function
