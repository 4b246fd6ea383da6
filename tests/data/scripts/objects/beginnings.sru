// Objects that come with their variables, parts that end with their owners, and an any that was given nothing.
type faulty from nonvisualobject autoinstantiate
    long zero
end type

event constructor
    log += "c"
    zero = 1 / zero
end event

type around from nonvisualobject
    faulty inner
end type

event constructor
    log += "around"
end event

type whole from nonvisualobject
    string name = "whole"
    part spares[]
end type

event constructor
    part = create part
    spares[2] = create part
end event

event destructor
    log += "(" + name + ")"
end event

type part from nonvisualobject within whole
end type

event constructor
    piece = create piece
end event

event destructor
    log += "(part of " + name + ")"
end event

type piece from nonvisualobject within part
end type

event destructor
    log += "(piece of " + name + ")"
end event

type pair from structure
    long number
    any anything
end type

global type beginnings from nonvisualobject
    long steps
    event type long happens ()
end type

shared string log

event happens
    faulty first, second
    steps++
    log += "body"
    return 1
end event

public function long plain ()
    faulty first, second
    steps++
    return 1
end function

public function long converting (any unused)
    faulty first, second
    steps++
    try
        log += "body"
    catch (runtimeerror e)
    end try
    return 1
end function

public subroutine test_a_routine_ends_when_the_constructor_of_a_variable_throws ()
    long i
    for i = 1 to 2
        log = ""
        event happens()                     // => error 1
        plain()                             // => error 1
        converting(5)                       // => error 1
        this.dynamic plain()                // => error 1
        this.dynamic event happens()        // => error 1
        IsValid(create around)              // => error 1
        log                                 // => cccccc
        steps                               // => 0
    end for
end subroutine

public subroutine test_parts_end_while_their_owner_is_there ()
    string ends = "(whole)" + Fill("(part of whole)(piece of whole)", 62)
    log = ""
    whole it = create whole
    destroy it
    log = ends                              // => true
    it = create whole
    it = null
    log = ""
    GarbageCollect()
    Len(log) = Len(ends)                    // => true
end subroutine

public subroutine takes_object (whole given)
end subroutine

public subroutine takes_structure (pair given)
end subroutine

public subroutine takes_numbers (long given[])
end subroutine

public subroutine takes_anything (any given[])
end subroutine

public subroutine test_an_unassigned_any_is_no_object_and_no_array ()
    any nothing
    this.dynamic takes_object(nothing)      // fails 65
    this.dynamic takes_structure(nothing)   // fails 65
    this.dynamic takes_numbers(nothing)     // fails 65
    this.dynamic takes_anything(nothing)    // fails 65
end subroutine

public subroutine test_an_unassigned_any_equals_only_another ()
    any left[2], right[2], mixed[] = {1, 2}
    pair these[], those[]
    left = right                            // => true
    right[2] = 0
    left = right                            // => false
    right = left                            // => false
    these[2].number = 1
    those = these
    these = those                           // => true
    those[1].anything = ""
    these <> those                          // => true
    string texts[] = {"a", "b"}
    mixed[1] = "a"
    any typed = texts, untyped = mixed
    untyped = typed                         // => false
    typed = untyped                         // => false
end subroutine
