global type keeper from nonvisualobject
    long value
    string farewell
    boolean fails_at_end
    lives witness
    keeper next
    long visits, refusals, visitors
    string refused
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

public subroutine be_visited ()
    visitors++
end subroutine

public subroutine visit (long times)
    while times > 0
        times --
        try
            next.be_visited()
            visits++
        catch (runtimeerror e)
            refused = e.text
            refusals++
        end try
    end while
end subroutine

public subroutine report ()
    try
        witness.note("told")
    catch (runtimeerror e)
        refused = e.text
    end try
end subroutine

public subroutine stop ()
    halt
end subroutine
