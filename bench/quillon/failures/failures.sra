global type failures from application
end type

public function long check (long amount) throws shortage
    if amount > 50 then
        shortage problem
        problem = create shortage
        problem.missing = amount - 50
        throw problem
    end if
    return amount
end function

event open
    long i, total = 0, missing = 0
    for i = 1 to 1000000
        try
            total += check(Mod(i, 101))
        catch (shortage problem)
            missing += problem.missing
        end try
    end for
    MessageBox("", String(total + missing))
end event
