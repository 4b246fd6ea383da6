global type keeper from nonvisualobject
    long value
    string farewell
    boolean fails_at_end
    lives witness
end type

on keeper.destroy
    long zero = 0
    if fails_at_end then zero = 1 / zero
    if farewell <> "" then witness.note(farewell)
end on

public function boolean finds_itself (string name)
    keeper found
    SharedObjectGet(name, found)
    return found = this
end function

public subroutine register (string name)
    SharedObjectRegister("keeper", name)
end subroutine

public subroutine stop ()
    halt
end subroutine
