// Assignment does the same wherever its target lies, also through a reference.
type point from structure
    long x
end type

type thing from nonvisualobject
end type

global type targets from nonvisualobject
    decimal{2} price, prices[]
    string name, names[2]
    point place, places[]
    any value, values[]
    targets other, others[]
end type

shared decimal{2} shared_price, shared_prices[]
shared string shared_name, shared_names[2]
shared point shared_place, shared_places[]
shared any shared_value, shared_values[]
shared targets shared_other, shared_others[]

private subroutine set_price (ref decimal target)
    target = 1.005
    target += 0.005
end subroutine

private subroutine set_name (ref string target)
    target = "a"
    target += target
end subroutine

private subroutine set_place (ref point target)
    point made
    made.x = 1
    target = made
    made.x = 2
end subroutine

private subroutine set_value (ref any target)
    long numbers[] = {1, 2}
    target = 5
    target = numbers
    target = this
    target = 2.5e0
    target = "text"
end subroutine

private subroutine set_other (ref targets target)
    nonvisualobject wrong = create thing
    target = this
    target = wrong                          // fails 23
end subroutine

public subroutine test_decimals_keep_their_places ()
    decimal{2} own, owns[]
    set_price(own)
    set_price(owns[2])
    set_price(shared_price)
    set_price(shared_prices[2])
    set_price(price)
    set_price(prices[2])
    own + owns[2] + shared_price + shared_prices[2] + price + prices[2]  // => 6.12
end subroutine

public subroutine test_texts ()
    string own, owns[2]
    set_name(own)
    set_name(owns[2])
    set_name(shared_name)
    set_name(shared_names[2])
    set_name(name)
    set_name(names[2])
    own + owns[2] + shared_name + shared_names[2] + name + names[2]  // => aaaaaaaaaaaa
end subroutine

public subroutine test_structures_are_copied ()
    point own, owns[]
    set_place(own)
    set_place(owns[2])
    set_place(shared_place)
    set_place(shared_places[2])
    set_place(place)
    set_place(places[2])
    own.x + owns[2].x + shared_place.x + shared_places[2].x + place.x + places[2].x  // => 6
end subroutine

public subroutine test_any_takes_everything_again ()
    any own = 1, owns[]
    long numbers[] = {1, 2}
    any held = numbers
    values = held
    set_value(own)
    set_value(owns[2])
    set_value(shared_value)
    set_value(shared_values[2])
    set_value(value)
    set_value(values[2])
    own + owns[2] + shared_value + shared_values[2] + value + values[2]  // => texttexttexttexttexttext
end subroutine

public subroutine test_objects_are_checked ()
    targets own, owns[]
    set_other(own)
    set_other(owns[2])
    set_other(shared_other)
    set_other(shared_others[2])
    set_other(other)
    set_other(others[2])
    nonvisualobject wrong = create thing
    other = wrong                           // fails 23
    other.other = wrong                     // fails 23
    others[2] = wrong                       // fails 23
    own = this and owns[2] = this and shared_other = this       // => true
    shared_others[2] = this and other = this and others[2] = this  // => true
end subroutine
