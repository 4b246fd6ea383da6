global type node from nonvisualobject
    long calls
end type

public function long count_calls ()
    return calls
end function

public subroutine hear ()
    calls++
end subroutine

public subroutine tell (node other)
    other.hear()
end subroutine

// The other one calls back.
public function long post_to (node other, node me)
    other.post tell(me)
    other.post tell(me)
    return calls
end function
