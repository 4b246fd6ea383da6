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

// Each of them waits for the next one.
public function long through_three (node first, node second, node third)
    return first.through_two(second, third)
end function

public function long through_two (node first, node second)
    return first.through_one(second)
end function

public function long through_one (node last)
    Sleep(0.5)
    return last.count_calls() + 3
end function
