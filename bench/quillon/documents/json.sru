global type json from nonvisualobject
    string text
    string names[]
    json items[]
end type

public function json at (string name)
    long i
    json none
    for i = 1 to UpperBound(names)
        if names[i] = name then return items[i]
    end for
    return none
end function
