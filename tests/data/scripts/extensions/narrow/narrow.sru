// Extensions with texts of either width work in one session, and call each other through scripts.
global type narrow from nonvisualobject
end type

public subroutine test_texts ()
    scribe its_scribe
    its_scribe = create scribe
    its_scribe.code("ü") = 195 * 256 + 188          // => true
    its_scribe.back(195 * 256 + 188)                // => ü
    its_scribe.code("")                             // => 0
end subroutine

public subroutine test_both_widths ()
    herald its_herald
    its_herald = create herald
    its_herald.ask("Jürgen")                        // => (Grüß dich, Jürgen)
    its_herald.ask("Zoë")                           // => (Grüß dich, Zoë)
end subroutine

// They go on behind those of the ancestor.
public subroutine test_numbers_of_methods ()
    senior its_senior
    its_senior = create senior
    its_senior.first()                              // => 3
    its_senior.second()                             // => 4
    its_senior.code("a")                            // => 97
end subroutine
