global type globals from nonvisualobject
end type

public subroutine test_are_known_in_all_entries ()
    IsValid(partner)                        // => false
    visit(counts[2])
    visit(visits)
    partner = this
    names[2] = names[1] + "!"
    visits                                  // => 17
    counts[2]                               // => 10
    takings                                 // => decimal 0.66
    partner = this                          // => true
    names[2]                                // => Ada!
    IsValid(sqlca) and IsValid(shop)        // => true
end subroutine

public subroutine test_functions_go_before_those_of_the_system ()
    Upper(5) + Upper("a")                   // => ownA
end subroutine
