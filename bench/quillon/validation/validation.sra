global type validation from application
end type

public function boolean is_mail (string address)
    long at, dot, i, code
    at = Pos(address, "@")
    if at < 2 then return false
    dot = LastPos(address, ".")
    if dot < at + 2 or dot = Len(address) then return false
    for i = 1 to Len(address)
        code = Asc(Mid(address, i, 1))
        if code <= 32 or code > 126 then return false
    end for
    return true
end function

public function long check_digits (string account)
    long i, rest = 0
    string letter
    for i = 1 to Len(account)
        letter = Mid(account, i, 1)
        if letter >= "0" and letter <= "9" then
            rest = Mod(rest * 10 + Long(letter), 97)
        elseif letter >= "A" and letter <= "Z" then
            rest = Mod(rest * 100 + Asc(letter) - 55, 97)
        else
            return -1
        end if
    end for
    return rest
end function

event open
    long i, good = 0, total = 0
    string address
    for i = 1 to 60000
        address = "user" + String(i) + "@example"
        if Mod(i, 3) > 0 then address = address + ".org"
        if is_mail(address) then good++
        total += check_digits("DE" + String(1000000000 + i))
    end for
    MessageBox("", String(good) + " " + String(total))
end event
