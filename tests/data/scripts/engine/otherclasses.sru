// One call that meets objects of several classes: some only look at what they get by value, others change it.
type spot from structure
    long x
end type

type looking from nonvisualobject
    otherclasses place
end type
public function long used (long given[], spot one)
    place.count++
    return given[1] + one.x
end function

type changing from looking
end type
public function long used (long given[], spot one)
    given[1] = 100
    one.x = 1000
    return given[1] + one.x
end function

global type otherclasses from nonvisualobject
    long count
end type

public function long own_values (looking user)
    long list[], result
    spot one
    list[1] = 1
    one.x = 10
    result = user.used(list, one)
    return result + list[1] + one.x
end function

public subroutine test_variables_stay_as_they_are ()
    long i
    looking first
    changing second
    first = create looking
    second = create changing
    first.place = this
    for i = 1 to 5
        own_values(first)       // => 22
        own_values(second)      // => 1111
    end for
end subroutine
