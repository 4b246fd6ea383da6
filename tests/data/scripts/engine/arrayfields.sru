// What an array leads to ends when another one takes its place, but not what somebody still uses.
type listed from nonvisualobject
    long number
    arrayfields owner
end type

event destructor
    owner.ended += number
end event

global type arrayfields from nonvisualobject
    long ended
    long numbers[], others[]
    string names[]
    listed things[]
    decimal{1} amounts[]
end type

public function listed made (long number)
    listed it
    it = create listed
    it.number = number
    it.owner = this
    return it
end function

public function long[] replace ()
    numbers = {7, 8}
    return numbers
end function

public function string late (readonly string given[], readonly string word)
    string fresh[], filler[]
    long i
    names = fresh
    for i = 1 to 20
        filler[i] = "other texts of the same length"
    end for
    return given[1] + word
end function

public subroutine put (ref long target[], long given[])
    target = given
end subroutine

public function long sum (long given[], long more[])
    return given[1] + more[1]
end function

public subroutine test_fields_take_arrays ()
    long i, own[]
    decimal{3} exact[] = {1.25, 2.349}
    listed none[], some[]
    for i = 1 to 4
        numbers = {1, 2, 3}
        others = numbers
        others[1] = 5
        String(numbers[1]) + String(UpperBound(others))     // => 13
        numbers = numbers
        UpperBound(numbers)                 // => 3
        own = numbers
        numbers = own
        own[2] = 9
        numbers[2]                          // => 2
        sum(numbers, replace())             // => 8
        put(numbers, own)
        numbers[2]                          // => 9
        put(own, others)
        own[1]                              // => 5
        names = {"a text of thirty characters...", "two"}
        late(names, names[2])               // => a text of thirty characters...two
        amounts = exact
        amounts[2] + amounts[1]             // => 3.6
        ended = 0
        some[1] = made(1)
        some[2] = made(20)
        things = some
        some = none
        ended                               // => 0
        things = none
        ended                               // => 21
    end for
end subroutine
