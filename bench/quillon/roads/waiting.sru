// Towns that were reached, the nearest first.
global type waiting from nonvisualobject
    private road items[]
    private long count
end type

public subroutine push (long target, long length)
    long i, up
    road swap
    count++
    items[count].target = target
    items[count].length = length
    i = count
    while i > 1
        up = i / 2
        if items[up].length <= items[i].length then exit
        swap = items[up]
        items[up] = items[i]
        items[i] = swap
        i = up
    end while
end subroutine

public function road pop ()
    long i = 1, child
    road first, swap
    first = items[1]
    items[1] = items[count]
    count --
    while i * 2 <= count
        child = i * 2
        if child < count then
            if items[child + 1].length < items[child].length then child++
        end if
        if items[i].length <= items[child].length then exit
        swap = items[i]
        items[i] = items[child]
        items[child] = swap
        i = child
    end while
    return first
end function

public function boolean is_empty ()
    return count = 0
end function
