global type timeclock from nonvisualobject
    longlong worked
    long early
    long over
    private time opening
end type

event constructor
    opening = Time("07:00:00")
end event

public subroutine stamp (time came, time went)
    long seconds
    if came < opening then early += SecondsAfter(came, opening) / 60
    seconds = SecondsAfter(came, went) - 1800
    if seconds > 25200 then over += seconds - 25200
    worked += seconds
end subroutine
