// A routine gives an array away when it never looks at it again, wherever it goes on.
type guard from nonvisualobject autoinstantiate
end type

shared guard guards[]
shared long ended

on guard.destroy
    ended++
end on

global type lastuses from nonvisualobject
    string kept[]
end type

public function string joined (string items[])
    string all
    long i
    for i = 1 to UpperBound(items)
        all += items[i]
    end for
    return all
end function

public subroutine test_a_variable_that_gave_its_items_gets_others ()
    string current[], following[], none[], expected[] = {"1+/", "2/", "3+/left", "left4+/"}
    long i
    for i = 1 to 4
        following[UpperBound(following) + 1] = String(i)
        if i <> 2 then following[UpperBound(following) + 1] = "+"
        current = following
        following = none
        if i = 3 then following[2] = "left"
        joined(current) + "/" + joined(following) = expected[i]     // => true
    end for
end subroutine

public function string kept_at_last ()
    string work[] = {"a", "b"}
    long i
    for i = 1 to 2
        try
            if i = 2 then return joined(work)
        finally
            kept = work
        end try
        work[3] = "c"
    end for
    return ""
end function

public subroutine test_a_finally_block_comes_back ()
    long i
    for i = 1 to 3
        kept_at_last()      // => abc
        joined(kept)        // => abc
    end for
end subroutine

public function long keep_guards ()
    guard made[]
    made[2] = made[1]
    ended = 0
    guards = made
    return UpperBound(guards)
end function

public subroutine test_copies_with_a_destructor_are_made ()
    keep_guards()       // => long 2
    ended               // => 2
    keep_guards()       // => long 2
    ended               // => 4
end subroutine
