// Calls others at random, and answers them in the midst of it.
global type wanderer from nonvisualobject
    wanderer others[]
    long visits, visitors
end type

public subroutine call_one (long further)
    try
        others[Rand(UpperBound(others))].be_called(further)
        visits++
    catch (runtimeerror e)
    end try
end subroutine

public subroutine be_called (long further)
    visitors++
    if further = 0 then return
    if Rand(3) = 1 then Yield()
    if Rand(3) = 1 then others[Rand(UpperBound(others))].post call_one(0)
    call_one(further - 1)
end subroutine

public subroutine wander (lives witness, long times)
    while times > 0
        times --
        Yield()
        call_one(Rand(3) - 1)
    end while
    witness.post note(".")
end subroutine
