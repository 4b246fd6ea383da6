global type enumerations from nonvisualobject
end type

public subroutine test_are_known_in_other_entries ()
    brush mine = create brush
    color all[] = {color.red, color.blue}
    mine.dip(all[2]) = color.green          // => true
    mine.paint                              // => item 10
    mine.paint <> color.red                 // => true
end subroutine
