global type question from window
    windowtype = @TYPE@
    long number
end type

event open
    Close(it)
    if not IsValid(this) then ended = 1
    Close(this)
    try
        number = 5
    catch (nullobjecterror problem)
        ended++
    end try
end event
