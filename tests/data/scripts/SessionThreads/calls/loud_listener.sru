global type loud_listener from listener
end type

public subroutine hear (string text)
    heard += Upper(text)
end subroutine
