global type places from nonvisualobject
    position kept[]
    order last
    decimal{2} price
    long calls
    long numbers[]
end type

shared long counted[]

private subroutine fill (ref string text)
    text = "filled"
end subroutine

private function long next_place ()
    calls++
    return calls
end function

public subroutine test_arrays_of_structures_grow_when_a_field_is_written ()
    position all[]
    order one
    all[2].article = "nail"
    all[3].price += 1.5
    all[4].sizes[2] = 7
    fill(all[5].article)
    all[UpperBound(all) + 1].price++
    UpperBound(all)                         // => 6
    all[2].article + all[5].article         // => nailfilled
    all[3].price + all[6].price             // => decimal 2.50
    all[4].sizes[2]                         // => 7
    all[7].article                          // => error 3
    kept[2].article = "screw"
    one.all[2].sizes[3] = 4
    last.all[next_place()].price = 2
    kept[2].article                         // => screw
    one.all[2].sizes[3]                     // => 4
    last.all[1].price                       // => decimal 2.00
    calls                                   // => 1
end subroutine

public subroutine test_structures_are_values ()
    order one, other
    one.first.sizes[1] = 1
    one.all[1] = one.first
    other = one
    other.all[1].sizes[1] = 2
    other.first.article = "changed"
    one.all[1].sizes[1]                     // => 1
    one.first.article                       // => ""
    one.all[2] = one.all[1]
    one.all[50] = one.all[2]
    one.all[50].sizes[1]                    // => 1
end subroutine

private function decimal{2} third (decimal{1} amount)
    return amount / 3
end function

public subroutine test_places_of_decimals_hold_everywhere ()
    decimal{2} amounts[], one = 1.005
    amounts[2] = 1 / 3.0
    price = 2.0 / 3
    one                                     // => decimal 1.01
    amounts[2]                              // => decimal 0.33
    price                                   // => decimal 0.67
    third(1.04)                             // => decimal 0.33
    price *= 1.19
    price                                   // => decimal 0.80
    amounts = {1.234, 2}
    amounts[1]                              // => decimal 1.23
end subroutine

private function long next_number (readonly long items[])
    return UpperBound(items) + 1
end function

private function long add_one (long number)
    calls++
    return number + 1
end function

private function long empty (ref long items[])
    long none[]
    items = none
    return 9
end function

public subroutine test_a_value_does_not_see_its_place_being_made ()
    long items[]
    items[3] = UpperBound(items)
    items[3]                                // => 0
    items[UpperBound(items) + 1] += 5
    items[4]                                // => 5
    items[2] = empty(items)
    items[2]                                // => 9
    last.first.sizes[2] = UpperBound(last.first.sizes)
    last.first.sizes[2]                     // => 0
    calls = 0
    counted[next_place()] = next_place()
    counted[1]                              // => 2
    numbers[UpperBound(numbers) + 1] = next_number(numbers)
    numbers[UpperBound(numbers) + 1] = next_number(numbers)
    numbers[2]                              // => 2
    items = {}
    items[1] = next_number(items)
    items[UpperBound(items) + 1] = items[UpperBound(items)]
    items[2]                                // => 1
    counted[UpperBound(counted) + 1] = add_one(counted[UpperBound(counted)])
    counted[2]                              // => 3
end subroutine

public subroutine test_an_item_that_its_value_reads_is_there ()
    long items[]
    items[5] = add_one(items[5])
    numbers[9] = add_one(numbers[9])
    counted[9] = add_one(counted[9])
    items[5] + numbers[9] + counted[9]      // => 3
end subroutine

public subroutine test_arrays_of_objects_are_values ()
    position some[], others[]
    places objects[] = {this}, more[]
    some[1].article = "nail"
    others = some
    kept = some
    more = objects
    others[1].article = "screw"
    more[2] = this
    some[1].article + kept[1].article       // => nailnail
    UpperBound(objects)                     // => 1
end subroutine
