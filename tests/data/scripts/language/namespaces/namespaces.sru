global type namespaces from nonvisualobject
end type

public subroutine test_names_from_outside ()
    book one = create book
    one.cost.cents = 5
    shop::item other = one.twin()
    other.similar = one
    other.taxed() + other.similar.taxed()    // => 30
    other = create using "shop::item"
    other.ClassName()                        // => item
    other = create shop::item
    IsValid(other)                           // => true
end subroutine
