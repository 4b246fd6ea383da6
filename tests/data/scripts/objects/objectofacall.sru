// The object whose function is called is found before its arguments, which may take it away.
type spot from structure
    long x, y
end type

type thing from nonvisualobject
    long number = 5
    thing next
end type

public function long sum (spot given, long more)
    given.x += number
    return given.x + given.y + more
end function

type vector from nonvisualobject autoinstantiate
    long x = 1
end type

public function long add (vector other, spot given)
    x += other.x + given.x
    return x
end function

global type objectofacall from nonvisualobject
    thing first
    vector own
    spot place
end type

public function long forget ()
    thing none
    first = none
    return 100
end function

public function long replace ()
    first = create thing
    first.number = 7
    return 200
end function

public subroutine test_the_arguments_take_the_object_away ()
    long i
    for i = 1 to 4
        place.x = 1
        place.y = 2
        first = create thing
        first.next = create thing
        first.sum(place, forget())          // => 108
        IsValid(first)                      // => false
        first = create thing
        first.sum(place, replace())         // => 208
        first.sum(place, 0)                 // => 10
        first.next = create thing
        first.next.sum(place, forget())     // => 108
        place.x                             // => 1
    end for
end subroutine

public subroutine test_a_structure_is_given_to_itself ()
    long i
    vector inner
    for i = 1 to 4
        own.x = 2
        inner.x = 3
        place.x = 1
        own.add(own, place)                 // => 5
        own.add(inner, place)               // => 9
        inner.add(inner, place)             // => 7
        own.x + inner.x                     // => 16
    end for
end subroutine
