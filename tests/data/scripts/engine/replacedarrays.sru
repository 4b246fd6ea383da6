// A reference to an item goes on naming it when a call replaces the array of the field: the memory stays until
// the outermost call that got the item has ended.
type pair from structure
    long first, second
end type

global type replacedarrays from nonvisualobject
    private long amounts[]
    private string texts[]
    private replacedarrays parts[]
    private pair pairs[], both
    long number
end type

private subroutine replace (long size)
    long others[], i
    string words[]
    replacedarrays none[]
    others[size] = 77
    words[size] = "w"
    amounts = others
    texts = words
    parts = none
    for i = 1 to 8
        others[i] = -i  // would take the memory
    end for
end subroutine

private function long changed (ref long item, long value)
    replace(1)
    item += value
    return item
end function

private function long handed_on (ref long item, ref string text)
    long sum
    sum = changed(item, 1) + changed(item, 2)
    text += String(item)
    return sum
end function

private function long with_copy (ref long item, long copy[])
    replace(2)
    item = 9
    return copy[1] * 10 + item
end function

private function long emptied (ref long item)
    amounts = null
    item = 6
    return item
end function

private function string emptied_texts (ref string item)
    texts = null
    item += "!"
    return item
end function

private function long its_number (ref replacedarrays item)
    replace(1)
    return item.number
end function

private function long copied (ref long item)
    amounts = amounts
    pairs = pairs
    both = both
    item = 7
    return amounts[1] + pairs[1].first + both.first
end function

public subroutine test_copies_take_the_place_of_what_an_argument_refers_to ()
    long i
    for i = 1 to 4
        amounts = {1}
        pairs[1].first = 10
        both.first = 100
        copied(amounts[1])                       // => long 111
        copied(pairs[1].first)                   // => long 111
        copied(both.first)                       // => long 111
    end for
end subroutine

public subroutine test_replaced_arrays ()
    long i
    string word
    for i = 1 to 4
        amounts = {1, 2, i}
        changed(amounts[3], 10) - i              // => long 10
        UpperBound(amounts) * 100 + amounts[1]   // => long 177
        amounts = {1, 2, i}
        texts = {"a", "b"}
        word = texts[2]
        handed_on(amounts[3], word) - 2 * i      // => long 4
        amounts = {5, 6}
        handed_on(amounts[1], texts[1])          // => long 14
        texts[1]                                 // => w
        amounts = {4, 5}
        with_copy(amounts[1], amounts)           // => long 49
        amounts[2]                               // => long 77
        emptied(amounts[2])                      // => long 6
        IsNull(amounts)                          // => true
        texts = {"a", "b"}
        emptied_texts(texts[2])                  // => b!
        UpperBound(texts)                        // => null long
        amounts = {1}
        parts[2] = create replacedarrays
        parts[2].number = i
        its_number(parts[2]) - i                 // => long 0
    end for
end subroutine
