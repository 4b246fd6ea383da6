global type worker from nonvisualobject
end type

public subroutine work ()
    refused.work()
end subroutine
