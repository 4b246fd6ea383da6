global type by_name from nonvisualobject
    long field = 3
end type

shared long common = 4

private subroutine hand_on (nonvisualobject it, ref long a, readonly string text)
    it.dynamic swap(a, field)
    it.dynamic length(text)                  // => 3
end subroutine

public subroutine test_variables_go_as_the_routine_wants_them ()
    nonvisualobject it = create callee
    long a = 1, list[] = {7, 8}
    it.dynamic swap(a, list[2])
    it.dynamic swap(field, common)
    String(a) + String(list[2]) + String(field) + String(common)  // => 8143
    hand_on(it, a, "abc")
    String(a) + String(field)                // => 48

    string text = "a", nothing = null
    it.dynamic spoil(text, a, list)          // => a!4
    text + String(list[1])                   // => a7
    it.dynamic length(text)                  // => 1
    IsNull(it.dynamic length(nothing))       // => true
    it.dynamic swap(a, 5)                    // fails 85
    it.dynamic spoil(text, list[3], list)    // fails 3
    UpperBound(list)                         // => 2
end subroutine

public subroutine test_items_of_enumerations ()
    nonvisualobject it = create callee
    color chosen = color.red
    it.dynamic is_green(color.green)         // => true
    it.dynamic is_green(chosen)              // => false
end subroutine

public subroutine test_an_object_in_an_any ()
    any it = create callee, text = "four"
    it.dynamic length(text)                  // => 4
    text.dynamic length(text)                // fails 19
end subroutine
