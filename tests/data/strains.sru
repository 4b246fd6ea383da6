global type strains from nonvisualobject
end type

// What a read-only parameter borrows is not measured again in each round.
public function boolean counts_quickly ()
    string text = Fill("ab", 8000000)
    long started = Cpu()
    count_letters(text)
    return Cpu() - started < 1000
end function

private subroutine count_letters (readonly string text)
    long i, found
    for i = 1 to 4000
        if Mid(text, i, 1) = "a" then found++
        found += Pos(text, "b", i)
    end for
end subroutine

public function any make_one ()
    return create strains
end function

public function any make_named ()
    return create using "strains"
end function
