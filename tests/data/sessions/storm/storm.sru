// Sessions that start, call and end at random. One waits only for those with higher numbers, or for its
// caller, so none can wait for itself.
global type storm from nonvisualobject
    long number, answers
    storm kept
end type

public function string name_of (long n)
    return "storm" + String(n)
end function

public subroutine answered (string text)
    answers++
end subroutine

public function string echo (storm caller, ref string words[], storm other)
    caller.answered(words[1])
    words[2] = words[1] + "!"
    if Rand(4) = 1 then kept = other
    return words[2]
end function

public function long fail (long zero)
    return 1 / zero
end function

public subroutine work (long n, storm first)
    number = n
    step()
    first.post answered("done")
end subroutine

public subroutine step ()
    storm other
    string words[] = {"hello"}
    if number = 50 then return
    long n = number + Rand(50 - number)
    if SharedObjectGet(name_of(n), other) <> tracesuccess then
        SharedObjectRegister("storm", name_of(n))
        return
    end if
    try
        case Rand(12)
            when 1
                SharedObjectUnregister(name_of(n))
            when 2
                destroy other
            when 3
                other.fail(0)
            when 4 to 7
                other.post work(n, this)
            else
                if other.echo(this, words, create storm) + words[2] <> "hello!hello!" then halt
        end case
    catch (runtimeerror e)
        // Somebody else may have destroyed it.
        if e.number <> 1 and e.number <> 35 then throw e
    end try
end subroutine

public subroutine clear ()
    string names[]
    long i
    SharedObjectDirectory(names)
    for i = 1 to UpperBound(names)
        SharedObjectUnregister(names[i])
    end for
    kept = null
    GarbageCollect()
end subroutine

// ---- without a chance to do anything else

public subroutine hand_over ()
    storm other
    string words[]
    long i
    SharedObjectRegister("storm", "taker")
    SharedObjectGet("taker", other)
    for i = 1 to 500
        words[1] = "hello"
        other.echo(this, words, create storm)
    end for
end subroutine

// ---- for the end of a run

public subroutine ask (storm other)
    while true
        other.answered("again")
    end while
end subroutine

public subroutine tick ()
    this.post tick()
end subroutine

public subroutine yield_for_ever ()
    while true
        Yield()
    end while
end subroutine

public subroutine start_asking ()
    storm asker, yielder
    SharedObjectRegister("storm", "yielder")
    SharedObjectGet("yielder", yielder)
    yielder.post yield_for_ever()
    SharedObjectRegister("storm", "asker")
    SharedObjectGet("asker", asker)
    asker.post ask(this)
end subroutine

// Two that wait for each other, and one that always has something better to do than to end.
public subroutine start_stubborn ()
    storm one, two, three
    SharedObjectRegister("storm", "one")
    SharedObjectRegister("storm", "two")
    SharedObjectRegister("storm", "three")
    SharedObjectGet("one", one)
    SharedObjectGet("two", two)
    SharedObjectGet("three", three)
    one.post ask(two)
    two.post ask(one)
    three.tick()
end subroutine

// Some are in the middle of starting others then.
public subroutine start_storm ()
    long i
    for i = 1 to 100
        step()
    end for
end subroutine
