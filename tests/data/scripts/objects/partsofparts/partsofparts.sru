// Windows change the parts of a user object that stands in them.
global type partsofparts from nonvisualobject
end type

public subroutine test_parts_of_parts ()
    form first
    order second
    first = create form
    first.home.street.text + ", " + first.home.city.text     // => changed, city
    first.home.street.note                                   // => 7
    first.work.street.text                                   // => street
    second = create order
    second.home.street.text + ", " + second.home.city.text   // => changed, changed, too
    second.work.street.text + ", " + second.work.city.text   // => street, city
end subroutine
