global type reader from nonvisualobject
    private string source
    private long place
end type

public function json read (string text)
    source = text
    place = 1
    return value()
end function

private function string next ()
    string letter
    letter = Mid(source, place, 1)
    while letter = " " or letter = ","
        place++
        letter = Mid(source, place, 1)
    end while
    return letter
end function

private function json value ()
    json made
    string letter
    long count = 0, start
    made = create json
    letter = next()
    case letter
        when "{"
            place++
            while next() <> "}"
                count++
                made.names[count] = quoted()
                place = Pos(source, ":", place) + 1
                made.items[count] = value()
            end while
            place++
        when "["
            place++
            while next() <> "]"
                count++
                made.items[count] = value()
            end while
            place++
        when '"'
            made.text = quoted()
        else
            start = place
            while Pos(",]} ", Mid(source, place, 1)) = 0
                place++
            end while
            made.text = Mid(source, start, place - start)
    end case
    return made
end function

private function string quoted ()
    long start
    start = place + 1
    place = Pos(source, '"', start) + 1
    return Mid(source, start, place - start - 1)
end function
