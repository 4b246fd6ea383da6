// What is declared as an ancestor, and what it turns out to be when the program runs.
global type descendants from nonvisualobject
    protected shape kept
    private square own
end type

public subroutine take (shape given)
    square local
    local = given
    own = given
end subroutine

public function long taken (shape given)
    take(given)
    if not IsValid(own) then return -1
    return own.area()
end function

public subroutine test_an_ancestor_given_to_a_descendant ()
    shape none
    long i
    for i = 1 to 3
        taken(create square)        // => 9
        taken(create tile)          // => 10
        taken(none)                 // => -1
        taken(create ring)          // => error 23
        taken(create shape)         // => error 23
        own = null
        IsValid(own)                // => null
    end for
end subroutine

// Each call meets all classes in turn.
public function long areas (long rounds)
    shape all[] = {create shape, create square, create tile, create ring}
    long i, k, sum
    for i = 1 to rounds
        for k = 1 to 4
            sum += all[k].area() * k
            kept = all[Mod(i + k, 4) + 1]
            sum += kept.area()
        end for
    end for
    return sum
end function

public subroutine test_calls_of_many_classes ()
    areas(1)                        // => 112
    areas(3000)                     // => 336000
end subroutine

public function string caught (long kind)
    try
        case kind
            when 0
                throw create refused
            when 1
                throw create refused_late
            when 2
                throw create refused_early
            else
                throw create runtimeerror
        end case
    catch (refused_late late)
        return "late"
    catch (refused_early early)
        return "early"
    catch (refused some)
        return "refused"
    catch (runtimeerror others)
        return "other"
    end try
    return "none"
end function

public function string caught_by_all ()
    long i
    string all
    for i = 0 to 7
        all += caught(Mod(i, 4)) + ","
    end for
    return all
end function

public subroutine test_catch_blocks_take_what_descends_from_theirs ()
    caught_by_all() // => refused,late,early,other,refused,late,early,other,
end subroutine

type shape from nonvisualobject
    long size = 3
end type

public function long area ()
    return 0
end function

type square from shape
end type

public function long area ()
    return size * size
end function

type tile from square
end type

public function long area ()
    return super::area() + 1
end function

type ring from shape
end type

public function long area ()
    return size * 3
end function

type refused from runtimeerror
end type

type refused_late from refused
end type

type refused_early from refused
end type
