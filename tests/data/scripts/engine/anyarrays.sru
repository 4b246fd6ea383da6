// An array that comes out of an any must have items that its new variable can hold.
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

type heir from nonvisualobject
    string name = "heir"
end type
type spot from structure
    string name
end type
type sketch from structure
    long size
end type
