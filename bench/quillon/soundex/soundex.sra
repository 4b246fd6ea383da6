// Finds people whose names sound alike.
global type soundex from application
end type

event open
    string names[] = {"Robert", "Rupert", "Rubin", "Ashcraft", "Ashcroft", "Tymczak", "Pfister", "Honeyman", "Smith", "Smyth", "Schmidt"}
    string codes[], told
    long i, j, round, alike = 0
    for round = 1 to 30000
        for i = 1 to 11
            codes[i] = code_of(names[i])
        end for
        for i = 1 to 11
            for j = i + 1 to 11
                if codes[i] = codes[j] then alike++
            end for
        end for
    end for
    for i = 1 to 11
        told += codes[i] + " "
    end for
    MessageBox("", told + String(alike))
end event

public function string code_of (string name)
    string result, letter, last, digit
    long i
    name = Upper(name)
    result = Left(name, 1)
    last = digit_of(result)
    for i = 2 to Len(name)
        letter = Mid(name, i, 1)
        digit = digit_of(letter)
        if digit <> "" and digit <> last then
            result += digit
            if Len(result) = 4 then return result
        end if
        if letter <> "H" and letter <> "W" then last = digit
    end for
    return result + Fill("0", 4 - Len(result))
end function

private function string digit_of (string letter)
    case letter
        when "B", "F", "P", "V"
            return "1"
        when "C", "G", "J", "K", "Q", "S", "X", "Z"
            return "2"
        when "D", "T"
            return "3"
        when "L"
            return "4"
        when "M", "N"
            return "5"
        when "R"
            return "6"
    end case
    return ""
end function
