global type heir from holder
end type

public function long inherited ()
    point own = origin
    own.y = 9
    origin = own
    return sum(origin)
end function

public function nonvisualobject make (string name)
    return create using name
end function

public function holder`mood calmed (ref holder`mood it)
    return super::calmed(it)
end function

public function long weighed ()
    scale it = create scale
    return it.most
end function
