global type caesar from application
end type

public function string encode (string text, int shift)
    string made
    long i
    int code
    for i = 1 to Len(text)
        code = Asc(Mid(text, i, 1))
        if code >= 97 and code <= 122 then code = Mod(code - 97 + shift, 26) + 97
        made += Char(code)
    end for
    return made
end function

event open
    long r, total = 0
    string text = "the quick brown fox jumps over the lazy dog"
    for r = 1 to 30000
        text = encode(text, 3)
        total += Asc(Left(text, 1))
    end for
    MessageBox("", String(total))
end event
