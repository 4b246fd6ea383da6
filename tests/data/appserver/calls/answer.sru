// A long for 1, a string for 2, and nothing for all others.
global type answer from corbaunion
    int chosen
    any held
end type

public function int getdiscriminatortype ()
    return 1
end function

public function any _d ()
    return chosen
end function

public function any _d (any discriminator)
    chosen = discriminator
    return chosen
end function

public function string _v ()
    string nothing = null
    if chosen = 1 then return Char(2)
    if chosen = 2 then return Char(6)
    return nothing
end function

public function any getvalue ()
    return held
end function

public subroutine setvalue (any value)
    held = value
end subroutine
