// Objects whose beginning or end fails, and calls that are refused, leave nothing behind.
type faulty from nonvisualobject
    string name = "faulty"
end type

on faulty.create
    call super::create
    log += "c"
    if failing = "create" then log += String(1 / zero)
end on

on faulty.destroy
    log += "d"
    if failing = "destroy" then log += String(1 / zero)
    call super::destroy
end on

global type failures from nonvisualobject
end type

shared string log, failing
shared long zero = 0

public function long takes (faulty first, string text, date day)
    return 1
end function

private function boolean takes_own (failures wanted)
    return wanted = this
end function

private function boolean borrows_own (long before, readonly failures wanted, long behind)
    return wanted = this and before + behind = 3
end function

private function failures as_own (nonvisualobject given)
    return given
end function

private function faulty as_faulty (nonvisualobject given)
    return given
end function

public subroutine test_constructor ()
    faulty it
    log = ""
    failing = "create"
    it = create faulty                      // fails 1
    it.name                                 // => error 2
    GarbageCollect()
    log                                     // => c
end subroutine

public subroutine test_destructor ()
    failing = "destroy"
    log = ""
    faulty it = create faulty, same
    same = it
    destroy it                              // fails 1
    same.name                               // => error 2
    it = create faulty
    it = null                               // fails 1
    GarbageCollect()
    log                                     // => cdcd
end subroutine

public subroutine test_refused_arguments ()
    failing = ""
    log = ""
    this.dynamic takes(create faulty, "a" + log, 5)  // fails 65
    this.dynamic takes(create faulty, "a" + log)     // fails 84
    log                                     // => cdcd
end subroutine

// What is declared as an ancestor is looked at when it is passed, returned or listed as a descendant.
public subroutine test_objects_of_another_class ()
    log = ""
    nonvisualobject other = create faulty, own = this, none
    failures all[]
    takes_own(own)                          // => true
    borrows_own(1, own, 2)                  // => true
    as_own(own) = this                      // => true
    as_faulty(other).name                   // => faulty
    takes(other, "", Today())               // => 1
    takes_own(none)
    all = {own, none}
    all[1] = this                           // => true
    takes_own(other)                        // fails 23
    borrows_own(1, other, 2)                // fails 23
    this.post takes_own(other)              // fails 23
    this.dynamic takes_own(other)           // fails 65
    as_own(other)                           // fails 23
    all = {own, other}                      // fails 23
    other = null
    log                                     // => cd
end subroutine
