global type escape from application
end type

public function string escape (string text)
    string made = "", letter
    long i
    for i = 1 to Len(text)
        letter = Mid(text, i, 1)
        case letter
            when "<"
                made += "&lt;"
            when ">"
                made += "&gt;"
            when "&"
                made += "&amp;"
            else
                made += letter
        end case
    end for
    return made
end function

event open
    long r, total = 0
    for r = 1 to 30000
        total += Len(escape("<name>Ada & Grace</name> no. " + String(r)))
    end for
    MessageBox("", String(total))
end event
