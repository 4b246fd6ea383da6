// Arrays whose items take another type, and lists that become structures.
type item from structure
    string name
    decimal{2} price
    int count
end type

global type converted_arrays from nonvisualobject
end type

public subroutine test_items ()
    long longs[] = {1, 2, 3}
    int ints[], pair[2]
    double doubles[] = {1.5, 2.25}
    decimal{2} money[]
    char letters[] = {'a', 'b'}
    string texts[]
    ints = longs
    ints[3] + UpperBound(ints)               // => 6
    pair = longs
    pair[2] + UpperBound(pair)               // => 4
    money = doubles
    money[2]                                 // => decimal 2.25
    doubles[1] = 9
    money[1]                                 // => decimal 1.50
    texts = letters
    texts[2]                                 // => string b
end subroutine

public subroutine test_items_of_an_any_array ()
    any anys[] = {1, 2.5, 3}
    long longs[], pair[2]
    longs = anys
    longs[2] + UpperBound(longs)             // => 5
    pair = anys
    pair[2]                                  // => long 2
    anys[1] = "one"
    longs = anys                             // fails 40
    longs[3]                                 // => long 3
end subroutine

public subroutine test_structures ()
    item it
    any fields[] = {"rice", 1.25, 7}
    it = {"tea", 2.5, 3}
    it.name + String(it.price * it.count)    // => tea7.50
    it = fields
    it.name + String(it.count)               // => rice7
    it = {"salt", 1}                         // fails 48
    it = {1, 2, 3}                           // fails 49
    it.name                                  // => rice
end subroutine

public subroutine test_functions_take_the_text_of_an_any ()
    any given = "abc"
    Len(given)                               // => 3
end subroutine

private function string taken (long number, long times)
    return "long"
end function
private function string taken (string text, double times)
    return "string"
end function
private function string taken (date day)
    return "date"
end function
private function string taken (string text)
    return "string"
end function

public subroutine test_text_of_an_any_where_nothing_else_decides ()
    any given = 5
    long times = 2
    taken(given, times)                      // => long
    given = "a"
    taken(given, 2.5)                        // => string
    taken(given)                             // => string
end subroutine
