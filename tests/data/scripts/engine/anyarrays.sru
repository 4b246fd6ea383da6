// An array whose items the compiler could not see must have those that its new variable can hold.
global type anyarrays from nonvisualobject
end type

public subroutine test_simple_items ()
    long numbers[] = {7, 8}, none[], pair[2]
    string texts[] = {"a"}
    double wider[]
    spot spots[]
    any held = numbers
    wider = held
    wider[2]                    // => double 8
    texts = held                // fails 40
    texts[1]                    // => a
    spots = held                // fails 40
    held = texts
    numbers = held              // fails 40
    pair = held                 // fails 40
    held = none
    spots = held
    spots[2].name = "grown"
    spots[2].name               // => grown
end subroutine

public subroutine test_objects ()
    nonvisualobject plain[]
    heir heirs[]
    spot spots[]
    sketch sketches[]
    any held, mixed[]
    plain[2] = create heir
    held = plain
    heirs = held
    heirs[2].name               // => heir
    held = heirs
    plain = held
    plain[3] = create nonvisualobject
    held = plain
    heirs = held                // fails 40
    mixed[1] = plain[3]
    held = mixed
    heirs = held                // fails 40
    held = sketches
    spots = held
    spots[1].name = "grown"
    spots[1].name               // => grown
    sketches[1].size = 5
    held = sketches
    spots = held                // fails 40
    held = spots
    spots = held
    spots[1].name               // => grown
end subroutine

public subroutine test_items_take_the_type_of_their_array ()
    any held, words[], objects[], structures[]
    string texts[]
    char letters[]
    heir heirs[]
    spot spots[], one
    words[1] = "ab"
    words[3] = null
    held = words
    texts = held
    texts[1] + texts[2]         // => string ab
    texts[3]                    // => null string
    held = texts
    letters = held
    letters[1]                  // => character a
    objects[2] = create heir
    held = objects
    heirs = held
    heirs[1] = create heir
    heirs[1].name + heirs[2].name   // => heirheir
    structures[2] = one
    held = structures
    spots = held
    spots[1].name               // => ""
end subroutine

public function string first_name (heir given[])
    return given[1].name
end function

public subroutine test_arguments ()
    nonvisualobject plain[]
    plain[1] = create heir
    first_name(plain)           // => heir
    plain[1] = this
    first_name(plain)           // => error 40
    this.dynamic first_name(plain)  // => error 40
end subroutine

public subroutine test_fields_of_structures ()
    any held, fields[], mixed[]
    double halves[] = {2.5}
    spot spots[]
    nest made
    spots[1].name = "inner"
    mixed[1] = "text"
    fields[1] = halves
    fields[2] = mixed
    fields[3] = create heir
    fields[4] = spots
    held = fields
    made = held
    made.numbers[1] + made.numbers[3]   // => long 2
    made.texts[1] + made.one.name + made.spots[1].name  // => textheirinner
    fields[3] = create nonvisualobject
    held = fields
    made = held                 // fails 49
    mixed[1] = 7
    fields[2] = mixed
    fields[3] = create heir
    held = fields
    made = held                 // fails 49
end subroutine

type nest from structure
    long numbers[3]
    string texts[]
    heir one
    spot spots[]
end type
type heir from nonvisualobject
    string name = "heir"
end type
type spot from structure
    string name
end type
type sketch from structure
    long size
end type
