global type properties from nonvisualobject
    private string names[]
    private any contents[]
end type

public subroutine put (string name, any content)
    long i
    for i = 1 to UpperBound(names)
        if names[i] = name then
            contents[i] = content
            return
        end if
    end for
    names[i] = name
    contents[i] = content
end subroutine

public function any get (string name)
    long i
    any nothing
    for i = 1 to UpperBound(names)
        if names[i] = name then return contents[i]
    end for
    nothing = null
    return nothing
end function
