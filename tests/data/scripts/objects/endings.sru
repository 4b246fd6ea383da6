// Destructors that run between the steps of a script.
global type endings from nonvisualobject
    resource kept
end type

shared string log
shared long count

public function resource made (string name)
    resource fresh
    fresh = create resource
    fresh.name = name
    return fresh
end function

public function string told ()
    string all
    all = log
    log = ""
    return all
end function

public function long used (string name)
    resource local
    local = made(name)
    return Len(local.name) * 10
end function

public subroutine test_order ()
    resource one, two
    long i
    for i = 1 to 3
        one = made("a")
        one = made("b")
        told()                              // => a.
        two = one
        destroy one
        IsValid(two)                        // => false
        used("local") + Len(told())         // => 58
        two = made("c")
        two.inner = made("d")
        two = null
        told()                              // => c.d.
        made("e").name + told()             // => ee.
        kept = made("f")
        kept = null
        told()                              // => f.
    end for
end subroutine

// What the destructor does needs complete frames.
public subroutine test_busy_destructors ()
    resource one
    long i
    for i = 1 to 3
        one = made("collect")
        one = null
        told()                              // => collect.
        one = made("caught")
        one = null
        told()                              // => division caught.
        one = made("deep")
        one = null
        told()                              // => 4 3 2 1 0 deep.
        one = made("hold")
        one = null
        told()                              // => hold.
    end for
end subroutine

public function string thrown ()
    resource one
    try
        one = made("throw")
        one = null
        return "went on"
    catch (runtimeerror e)
        return "caught " + told()
    finally
        count++
    end try
end function

public function string thrown_at_the_end ()
    try
        used("throw")
        return "went on"
    catch (runtimeerror e)
        return "caught " + told()
    end try
end function

public subroutine test_exceptions ()
    long i
    for i = 1 to 3
        count = 0
        thrown()                            // => caught throw.
        thrown_at_the_end()                 // => caught throw.
        count                               // => 1
    end for
end subroutine

public function long many (long rounds)
    resource one
    long i
    count = 0
    for i = 1 to rounds
        one = made("count")
        if Mod(i, 3) = 0 then destroy one
    end for
    one = null
    return count
end function

public subroutine test_often ()
    many(5000)                              // => 5000
end subroutine

type resource from nonvisualobject
    string name
    resource inner, self
end type

public subroutine go_down (long level)
    log += String(level) + " "
    if level > 0 then go_down(level - 1)
end subroutine

event destructor
    long zero
    if name = "count" then
        count++
        return
    end if
    case name
        when "collect"
            GarbageCollect()
        when "caught"
            try
                zero = Mod(1, zero)
            catch (runtimeerror e)
                log += "division "
            end try
        when "deep"
            go_down(4)
        when "hold"
            self = this
    end case
    log += name + "."
    if name = "throw" then throw create runtimeerror
end event
