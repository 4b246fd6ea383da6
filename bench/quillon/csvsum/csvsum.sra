global type csvsum from application
end type

public function string[] split (readonly string text, string separator)
    string parts[]
    long from = 1, at, count = 0
    at = Pos(text, separator)
    while at > 0
        count++
        parts[count] = Mid(text, from, at - from)
        from = at + 1
        at = Pos(text, separator, from)
    end while
    count++
    parts[count] = Mid(text, from)
    return parts
end function

event open
    string lines[], parts[]
    long i, r, pieces = 0
    double total = 0
    for i = 1 to 1000
        lines[i] = "article " + String(i) + ";" + String(Mod(i, 17)) + ";" + String(i / 4.0)
    end for
    for r = 1 to 400
        for i = 1 to 1000
            parts = split(lines[i], ";")
            pieces += Long(parts[2])
            total += Long(parts[2]) * Double(parts[3])
        end for
    end for
    MessageBox("", String(pieces) + " " + String(LongLong(total)))
end event
