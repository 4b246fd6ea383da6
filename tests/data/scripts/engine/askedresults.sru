// IsNull and IsValid of what a call has left, which ends behind the question.
global type askedresults from nonvisualobject
    private askedresults kept
    long ended
    private delivery deliveries[2]
end type

type delivery from structure
    boolean is_open
    date day
end type

event destructor
    if not IsNull(kept) and IsValid(kept) then kept.ended++
end event

private function askedresults give (boolean is_new)
    askedresults made
    if is_new then
        made = create askedresults
        made.kept = this
        return made
    end if
    return kept
end function

private function any hold (long i)
    any held
    if Mod(i, 4) = 0 then held = "text " + String(i)
    if Mod(i, 4) = 1 then held = i
    if Mod(i, 4) = 2 then held = null
    if Mod(i, 4) = 3 then held = give(true)
    return held
end function

public subroutine test_results ()
    long i, valid, nulls
    for i = 1 to 400
        if IsValid(give(Mod(i, 2) = 0)) then valid++
        if IsNull(hold(i)) then nulls++
        if i = 300 then kept = this
    end for
    kept = null
    valid                                       // => 250
    nulls                                       // => 100
    ended                                       // => 300
end subroutine

public subroutine test_answers_for_fields_of_items ()
    long i, open
    SetNull(deliveries[1].day)
    for i = 1 to 100
        deliveries[2].is_open = IsNull(RelativeDate(deliveries[1].day, Mod(i, 9)))
        if deliveries[2].is_open then open++
        if i = 60 then deliveries[1].day = Date(2026, 1, 1)
    end for
    open                                        // => 60
end subroutine
