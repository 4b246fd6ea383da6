global type receiver from nonvisualobject
end type

public subroutine take (string text, string texts[], decimal price, double number)
    so_far += text + " " + texts[1] + ", "
    if price = 1.5 then so_far += "1.5, "
    if number > 0 then so_far += "known, "
end subroutine

public subroutine borrow (readonly string text, readonly string texts[], readonly string none[])
    so_far += text + " " + texts[1] + ", "
end subroutine

on receiver.destroy
    so_far += "end, "
    call super::destroy
end on
