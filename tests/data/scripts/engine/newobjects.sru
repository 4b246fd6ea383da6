// A new object has nothing of those that have ended before.
type listing from nonvisualobject
    string name
    long numbers[]
    string words[]
    spot spots[]
    kernobject others[]
end type

type spot from structure
    long x
    string names[]
end type

global type newobjects from nonvisualobject
end type

public function long used (long round)
    listing one = create listing
    spot place
    long found
    found = UpperBound(one.numbers) + UpperBound(one.words) + UpperBound(one.spots) + UpperBound(one.others)
    found += Len(one.name) + UpperBound(place.names)
    one.name = "name"
    one.numbers[round * 9] = 1
    one.words[round] = "word"
    one.words[1] = "first"
    place.names[3] = "name"
    one.spots[round] = place
    if round > 4 then one.others[1] = this
    return found
end function

public subroutine test_fields_begin_anew ()
    long round
    for round = 1 to 8
        used(round)     // => 0
    end for
end subroutine
