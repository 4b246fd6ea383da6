global type parser from application
end type

public function string value_of (string settings, string key)
    long i
    string name = "", text = "", letter
    boolean in_text = false
    for i = 1 to Len(settings)
        letter = Mid(settings, i, 1)
        if letter = "=" then
            in_text = true
        elseif letter = ";" then
            if name = key then return text
            name = ""
            text = ""
            in_text = false
        elseif in_text then
            text = text + letter
        else
            name = name + letter
        end if
    end for
    if name = key then return text
    return ""
end function

event open
    long i, total = 0
    string settings
    for i = 1 to 40000
        settings = "host=server" + String(Mod(i, 9)) + ";port=80;user=anna;retries=" + String(Mod(i, 7))
        total += Long(value_of(settings, "retries")) + Len(value_of(settings, "host"))
    end for
    MessageBox("", String(total))
end event
