global type question from window
    windowtype = windowresponse
    long number
end type

event open
    number = message.doubleparm
    this.post finish()
end event

event close
    if number = 5 then number = 1 / (number - 5)
end event

public subroutine finish ()
    CloseWithReturn(this, number)
end subroutine
