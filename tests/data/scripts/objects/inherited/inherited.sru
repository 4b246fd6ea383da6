// Fields and functions that a class has from an ancestor in another entry.
global type inherited from nonvisualobject
end type

public subroutine test_fields_keep_their_classes ()
    heir it = create heir
    base as_base = it
    nonvisualobject right = create item, wrong = this
    spot here
    it.held = right
    as_base.held = right
    as_base.held = wrong                    // fails 23
    it.held = right                         // => true
    it.place = here
    here.x = 5
    as_base.place.x                         // => 0
end subroutine

public subroutine test_calls_by_name ()
    heir it = create heir
    it.ask_by_name()                        // => 2
    it.pry()                                // => error 83
    it.dynamic for_heirs()                  // => error 83
    it.dynamic measure("abc", 1, "b", it)   // => 3
    it.measure("abc", 1, "b", it)           // => 3
    it.dynamic event unknown(1)
end subroutine
