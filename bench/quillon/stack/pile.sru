global type pile from nonvisualobject
    private long items[]
    private long count
end type

public subroutine push (long item)
    count++
    items[count] = item
end subroutine

public function long pop ()
    if count = 0 then return 0
    count --
    return items[count + 1]
end function
