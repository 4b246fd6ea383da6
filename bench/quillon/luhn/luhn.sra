global type luhn from application
end type

public function boolean is_valid (string number)
    long i, digit, total = 0
    boolean doubled = false
    for i = Len(number) to 1 step -1
        digit = Long(Mid(number, i, 1))
        if doubled then
            digit = digit * 2
            if digit > 9 then digit -= 9
        end if
        total += digit
        doubled = not doubled
    end for
    return Mod(total, 10) = 0
end function

event open
    long i, valid = 0
    for i = 1 to 100000
        if is_valid(String(4539578763621486 + i)) then valid++
    end for
    MessageBox("", String(valid))
end event
