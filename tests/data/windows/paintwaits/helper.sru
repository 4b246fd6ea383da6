global type helper from nonvisualobject
    boolean is_painting
    string refused, painter
end type

public subroutine help ()
    Sleep(0.5)
end subroutine

public subroutine hear ()
end subroutine

public subroutine report (helper to, helper its_board, string way)
    its_board.painter = way
    while not its_board.is_painting
    end while
    Sleep(0.1)
    try
        to.hear()
    catch (runtimeerror e)
        refused = e.text
    end try
end subroutine
