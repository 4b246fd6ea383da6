type point from structure
    long x, more[]
end type

type held from structure
    any it
end type

type counter from nonvisualobject autoinstantiate
    long count
end type

public function counter next ()
    counter copy = this
    copy.count++
    return copy
end function

public function counter same ()
    return this
end function

global type whole_values from nonvisualobject
    point field, fields[]
end type

private function long reset ()
    point empty, none[]
    field = empty
    fields = none
    return 7
end function

private function long reset (ref point it)
    point empty
    it = empty
    return 8
end function

public subroutine test_a_value_that_replaces_the_structure_of_its_target ()
    point own
    field.x = reset()
    field.x                                  // => 7
    this.fields[2].x = reset()
    fields[2].x                              // => 7
    field.more[1] = reset()
    field.more[1]                            // => 7
    own.more[1] = reset(own)
    own.more[1]                              // => 8
    own.x += reset(own)
    own.x                                    // => 8
end subroutine

public subroutine test_this_is_copied_as_variables_are ()
    counter one
    counter two = one.next(), three = one.same()
    three.count = 3
    one.count * 100 + two.count * 10 + three.count  // => 13
end subroutine

private function string kinds (any items[])
    return ClassName(items[1]) + " " + ClassName(items[2])
end function

private function long second (long items[])
    return items[2]
end function

private function string date (string text)
    return "own"
end function

public subroutine test_lists_as_arguments ()
    kinds({"a", 1.5})                        // => string decimal
    second({1, null})                        // => null long
    second({1, second({2, second({3, 4.5})})})  // => 4
    date("2026-01-01")                       // => own
end subroutine

public subroutine test_only_results_are_rounded_or_wrap ()
    decimal{2} amount = 100, amounts[] = {1000}
    byte small = 3
    amount *= 1.005
    amounts[1] *= 0.004 * second({1, 1})
    small += -1
    String(amount) + " " + String(amounts[1]) + " " + String(small)  // => 100.50 4.00 2
end subroutine

public subroutine test_an_any_counts_and_compares_as_a_variable ()
    any count
    long i
    held a, b
    count = 32767
    count++
    count                                    // => 32768
    count = Byte(0)
    count--
    count                                    // => -1
    count = 0
    for i = 1 to 40000
        count++
    end for
    count                                    // => 40000
    a.it = 5
    b.it = 5.00
    a = b                                    // => true
    b.it = 6.00
    a = b                                    // => false
end subroutine
