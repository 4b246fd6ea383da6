// What a call gives back may end as soon as one of its fields has been read.
type corner from structure
    long x
end type

type part from nonvisualobject
    long number = 3
    double rate = 1.5
    decimal{2} price = 2.25
    string name
    any held
    string names[]
    corner place
    part inner
    boolean is_new = true
end type

global type fieldsofresults from nonvisualobject
    part kept
    long ended
end type

private function part fresh (long number)
    part made = create part
    made.number = number
    made.name = "part " + String(number)
    made.held = made.name
    made.names[2] = made.name
    made.place.x = number
    made.inner = create part
    made.inner.name = "inside of " + made.name
    return made
end function

private function part same ()
    return kept
end function

private function part none ()
    part nothing
    return nothing
end function

public subroutine test_fields_of_results ()
    long i
    string name
    for i = 1 to 4
        kept = fresh(i)
        same().number = i                           // => true
        fresh(7).number + same().number = 7 + i     // => true
        fresh(7).rate                               // => double 1.5
        same().rate + fresh(8).price                // => double 3.75
        fresh(7).is_new                             // => true
        name = fresh(7).name
        name                                        // => part 7
        same().name + fresh(8).name + fresh(9).held = "part " + String(i) + "part 8part 9"  // => true
        fresh(7).names[2]                           // => part 7
        fresh(7).place.x                            // => 7
        fresh(7).inner.name                         // => inside of part 7
        IsValid(fresh(7).inner)                     // => true
        SetNull(kept.number)
        IsNull(same().number)                       // => true
        none().number                               // => error 2
        name = none().name                          // fails 2
    end for
end subroutine
