// Constructors of all kinds, each time as often as it takes to become machine code.
type counted from nonvisualobject
    long number
    string name
end type

event constructor
    number = made + 1
    made = number
    name = "counted"
end event

event destructor
    ended++
end event

type heir from counted
    long more
end type

event constructor
    super::event constructor()
    more = number * 2
end event

// Its fields start with all kinds of values.
type ready from nonvisualobject
    string name = "ready", names[] = {"a", "b"}
    decimal{2} price = 1.25, prices[2] = {0.5, 2}
    double ratio = 0.5
    longlong big = 12345678901234
    long marks[3], days[] = {31, 28}, grid[2, 2]
end type

event constructor
    name += "!"
    names[2] += names[1]
    price += prices[2]
    marks[3] += days[1] + UpperBound(grid, 2)
    days[3] = 31
end event

// Makes others, and knows them before it is finished.
type chain from nonvisualobject
    chain next
    long length = 1
end type

event constructor
    if made <= 0 then return
    made --
    next = create chain
    length = next.length + 1
end event

type refused from counted
end type

event constructor
    if refuses = "throw" then throw create problem
    if refuses = "divide" then made = made / (made - made)
    if refuses = "keep" then
        kept = this
        throw create problem
    end if
    if refuses = "recurse" then kept = create refused
end event

type problem from nonvisualobject
end type

type own_way from nonvisualobject
    long steps
end type

on own_way.create
    long i
    for i = 1 to 3
        steps += i
    end for
    try
        steps = steps / (steps - steps)
    catch (dividebyzeroerror e)
        steps++
    end try
end on

type meddler from nonvisualobject
    long one = 1
end type

event constructor
    numbered[1] = 100
end event

global type constructors from nonvisualobject
    long numbers[]
end type

shared long made, ended
shared string refuses
shared counted kept
shared long numbered[]

private function long first_of (long list[], meddler other)
    return list[1] + other.one
end function

public function long refused_ones (string how, long count)
    refused it
    long i, caught
    refuses = how
    for i = 1 to count
        try
            it = create refused
            if IsValid(it) then return -1
        catch (problem p)
            caught++
        catch (runtimeerror e)
            caught += 10
        end try
    end for
    return caught
end function

public subroutine test_many ()
    counted it
    heir other
    own_way third
    long i
    made = 0
    ended = 0
    for i = 1 to 3000
        it = create counted
        other = create heir
        third = create own_way
    end for
    it.number                               // => 5999
    it.name + other.name                    // => countedcounted
    other.more                              // => 12000
    third.steps                             // => 7
    ended                                   // => 5998
end subroutine

public subroutine test_initial_values ()
    ready it, other
    long i
    for i = 1 to 2000
        other = it
        it = create ready
    end for
    it.name + other.names[2] + String(it.price)                     // => ready!ba3.25
    it.ratio + it.big                                               // => 12345678901234.5
    it.marks[3] + other.marks[1] + UpperBound(it.days)              // => 36
end subroutine

public subroutine test_nested ()
    chain first
    made = 300
    first = create chain
    first.length                            // => 301
    first.next.next.length                  // => 299
end subroutine

// Whoever fails to begin ends without its destructor, even if somebody has kept it.
public subroutine test_refused ()
    ended = 0
    made = 5
    refused_ones("throw", 3000)             // => 3000
    refused_ones("divide", 10)              // => 100
    refused_ones("keep", 3000)              // => 3000
    IsValid(kept)                           // => true
    kept = null
    ended                                   // => 0
end subroutine

public subroutine test_endless ()
    refused_ones("recurse", 2)              // => 20
    refused_ones("throw", 1)                // => 1
end subroutine

// An argument is as it was when it was computed.
public subroutine test_arguments_stay ()
    long i
    for i = 1 to 3
        numbered = {5, 6}
        first_of(numbered, create meddler)     // => 6
    end for
end subroutine
