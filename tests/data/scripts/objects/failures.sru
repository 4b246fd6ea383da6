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

public function long takes_own (failures wanted)
    return 1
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
    nonvisualobject other = create faulty
    this.dynamic takes(create faulty, "a" + log, 5)  // fails 65
    this.dynamic takes(create faulty, "a" + log)     // fails 84
    log                                     // => ccdcd
    takes_own(other)                        // fails 23
    this.dynamic takes_own(other)           // fails 65
    other = null
    log                                     // => ccdcdd
end subroutine
