// What a function returns ends when the end of one of its locals throws. The next call has its own result.
shared string ends

type told from nonvisualobject autoinstantiate
    long number
end type

event destructor
    if number > 0 then ends += string(number)
end event

type thrower from nonvisualobject autoinstantiate
end type

event destructor
    long zero
    zero = 1 / zero
end event

global type thrownends from nonvisualobject
end type

public function told returned (long number)
    told result
    thrower last
    result.number = number
    return result
end function

public function string text ()
    return "twelve"
end function

public function string behind (long number)
    told mine
    string got
    ends = ""
    try
        mine = returned(number)
    catch (runtimeerror thrown)
        got = text() + string(thrown.number)
    end try
    return got + " " + ends
end function

public function string called ()
    returned(3)
    return text()
end function

public subroutine test_results_behind_ends_that_throw ()
    behind(5)    // => "twelve1 55"
    called()     // => error 1
    text()       // => "twelve"
end subroutine
