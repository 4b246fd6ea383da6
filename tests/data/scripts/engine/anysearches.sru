// Loops that look for a value in an array of type any, which may hold different things.
global type anysearches from nonvisualobject
end type

private function long place_of (any values[], any wanted)
    long i
    for i = 1 to UpperBound(values)
        if values[i] = wanted then return i
    end for
    return -i
end function

// In many rounds alike; the error's number stands for a comparison of different types.
private function string place_in_rounds (any values[], any wanted)
    long n, place, other
    string result
    for n = 1 to 200
        try
            place = place_of(values, wanted)
        catch (runtimeerror e)
            place = e.number
        end try
        if n > 1 and place <> other then return "differs in round " + String(n)
        other = place
    end for
    return String(place)
end function

public subroutine test_values ()
    any texts[] = {"name", "town", "nature", "na" + Char(1) + "me", "Town"}
    any mixed[] = {"name", "town", 5, "last"}
    any numbers[] = {3, 5.5, 7}
    any none
    string no_text = null
    place_in_rounds(texts, "nature")            // => "3"
    place_in_rounds(texts, "na" + "me")         // => "1"
    place_in_rounds(texts, "Town")              // => "5"
    place_in_rounds(texts, "na")                // => "-6"
    place_in_rounds(texts, 5)                   // => "40"
    place_in_rounds(mixed, "town")              // => "2"
    place_in_rounds(mixed, "last")              // => "40"
    place_in_rounds(numbers, 7)                 // => "3"
    place_in_rounds(numbers, "7")               // => "40"
    place_in_rounds(numbers, 5.5)               // => "2"
    place_in_rounds(texts, none)                // => "40"
    texts[1] = no_text
    place_in_rounds(texts, "town")              // => "2"
    place_in_rounds(texts, "name")              // => "4"
end subroutine

// What is looked for changes its type while the loop runs as machine code.
public subroutine test_changing ()
    any texts[] = {"a", "b", "c"}, numbers[] = {1, 2, 3}
    long n, sum
    for n = 1 to 300
        sum += place_of(texts, Char(96 + Mod(n, 4) + 1)) * n
        sum += place_of(numbers, Mod(n, 4) + 1) * n
    end for
    sum                                         // => 44400
end subroutine
