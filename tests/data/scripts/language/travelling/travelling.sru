// Each entry has numbers of its own for the types that it names. These make them differ.
type padding from structure
    inet one
end type
type more_padding from padding
end type

global type travelling from nonvisualobject
end type

public subroutine test_arrays_that_come_from_another_entry ()
    order it = create order
    part parts[] = {create part}
    row none[], one
    one.text = "a"
    it.lines = none
    it.lines[1] = one
    it.lines[1].text                         // => a
    it.parts = parts
    it.parts[2] = create part
    it.renew(it.parts[3])
    it.complete(parts, parts[1]) + UpperBound(it.parts)  // => 6
    it.complete(parts, it)                   // fails 23
    part pair[2]
    it.dynamic complete(pair, parts[1])      // => 3
    it.things = parts
    it.things[2] = it
    it.things[2].ClassName()                 // => order
end subroutine

public subroutine test_a_parameter_that_is_an_item ()
    order it = create order
    color chosen = color.blue
    it.hands_on(chosen)                      // => true
end subroutine

public subroutine test_a_field_whose_structure_goes_before_the_call ()
    order it = create order
    it.first.text = Fill("a", 3)
    it.dynamic echo(it.first.text, it.reset())  // => Xaaa
end subroutine
