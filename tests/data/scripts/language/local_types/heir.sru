global type heir from holder
end type

public function long inherited ()
    origin.y = 9
    return sum(origin)
end function

public function nonvisualobject make (string name)
    return create using name
end function
