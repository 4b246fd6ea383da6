// A small table from texts to anything.
global type table_of from nonvisualobject
    private string names[]
    private any values[]
end type

public subroutine put (string name, any value)
    long i
    i = place(name)
    if i = 0 then i = UpperBound(names) + 1
    names[i] = name
    values[i] = value
end subroutine

public function any get (string name)
    long i
    any nothing
    i = place(name)
    if i = 0 then return nothing
    return values[i]
end function

public function boolean has (string name)
    return place(name) > 0
end function

private function long place (string name)
    long i
    for i = 1 to UpperBound(names)
        if names[i] = name then return i
    end for
    return 0
end function
