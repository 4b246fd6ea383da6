global type words from application
    string names[]
    long counts[]
    string last
end type

public function long find (string name)
    long i
    for i = 1 to UpperBound(names)
        if names[i] = name then return i
    end for
    names[i] = name
    return i
end function

public function string key_of (string line)
    return Lower(Trim(Left(line, Pos(line, ";") - 1)))
end function

event open
    string lines[] = {" Ada;1", "Grace ;22", "ALAN;333", "Edsger;4", " ada ;5", "Barbara;66", "Donald;7"}
    long i, at, total = 0
    for i = 1 to 1500000
        last = key_of(lines[Mod(i, 7) + 1])
        at = find(last)
        counts[at] = Len(last)
        case last
            when "ada", "alan"
                total++
            when "grace"
                total += counts[at]
        end case
    end for
    MessageBox("", total)
end event
