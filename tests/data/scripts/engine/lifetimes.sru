// What an expression or a try statement has in hand stays there, whatever runs meanwhile.
global type lifetimes from nonvisualobject
    carrier kept
    long depth
    event again ()
    event type long unwritten (readonly guest only)
end type

public function carrier made (string name)
    carrier fresh
    fresh = create carrier
    fresh.name = name + name
    fresh.names = {name, name + "!"}
    return fresh
end function

// Uses the memory that was freed last.
public function string churned ()
    GarbageCollect()
    return Left(made("xxx").name + made("yyy").name, 0)
end function

public subroutine test_fields_of_objects_that_nothing_else_holds ()
    made("abc").name + made("def").name + made("ghi").name      // => abcabcdefdefghighi
    made("abc").names[2] + churned() + made("def").names[1]     // => abc!def
    made("abc").name = made("def").name                         // => false
end subroutine

// It holds itself, so that only a collection ends it.
public subroutine throw_ring (string name)
    carrier thrown
    thrown = made(name)
    thrown.self = thrown
    throw thrown
end subroutine

public function string through_finally ()                       // => string abcabc
    try
        try
            throw_ring("abc")
        finally
            churned()
        end try
    catch (carrier e)
        return e.name
    end try
    return "lost"
end function

public function string through_a_try_within_finally ()          // => string abcabc
    try
        try
            throw_ring("abc")
        finally
            try
                churned()
                throw_ring("def")
            catch (carrier inner)
                churned()
            end try
        end try
    catch (carrier e)
        return e.name
    end try
    return "lost"
end function

public function long destroyed ()
    destroy kept
    churned()
    return 1
end function

public function boolean is_there (carrier given, long unused)
    return IsValid(given)
end function

public subroutine test_operands_of_destroyed_objects ()
    kept = made("abc")
    is_there(kept, destroyed())                                 // => false
    kept = made("abc")
    kept.name + String(destroyed())                             // => abcabc1
    kept = made("abc")
    kept.names[destroyed()]                                     // => error 2
    kept = made("abc")
    kept.name = String(destroyed())                             // fails 2
    kept = made("abc")
    kept.size(destroyed())                                      // => error 2
end subroutine

public function string named (readonly talker all[])
    return "result"
end function

public function guest invited ()
    guest made
    return made
end function

public subroutine test_destructors_of_arguments_leave_the_result_alone ()
    named({create talker})                                      // => result
    IsNull(event unwritten(invited()))                          // => true
end subroutine

event again
    depth++
    event again()
end event

public function long by_name ()
    depth++
    return this.dynamic by_name()
end function

// These ways lead through native code each time.
public subroutine test_endless_recursion ()
    event again()                                               // fails 108
    depth > 100                                                 // => true
    by_name()                                                   // => error 108
    IsValid(create breeder)                                     // => error 108
end subroutine

type carrier from nonvisualobject
    string name, names[]
    carrier self
end type

public function long size (long more)
    return Len(name) + more
end function

type talker from nonvisualobject
    string said
end type

on talker.destroy
    said = String(Len(said + "a"))
end on

type guest from nonvisualobject autoinstantiate
    string said
end type

on guest.destroy
    said = String(Len(said + "a"))
end on

type breeder from nonvisualobject
    breeder child
end type

on breeder.create
    child = create breeder
end on
