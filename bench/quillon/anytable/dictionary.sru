global type dictionary from nonvisualobject
    private string keys[]
    private any values[]
end type

private function long place_of (string key)
    long i
    for i = 1 to UpperBound(keys)
        if keys[i] = key then return i
    end for
    return 0
end function

public subroutine put (string key, any value)
    long place
    place = place_of(key)
    if place = 0 then
        place = UpperBound(keys) + 1
        keys[place] = key
    end if
    values[place] = value
end subroutine

public function any get (string key)
    any nothing
    long place
    place = place_of(key)
    if place = 0 then return nothing
    return values[place]
end function

public function boolean has (string key)
    return place_of(key) > 0
end function
