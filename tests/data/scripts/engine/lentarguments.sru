// Routines own what they are given by value, also where nobody copies it for them.
type spot from structure
    string name
    long x
    long parts[]
end type

type reader from nonvisualobject
end type

public function string take (long given[], string text, spot third)
    return String(given[1]) + text + String(third.x)
end function

type writer from reader
end type

public function string take (long given[], string text, spot third)
    given[1] = 9
    text += "!"
    third.x = 9
    return String(given[1]) + text + String(third.x)
end function

type pile from nonvisualobject autoinstantiate
    long items[]
    long sum
end type

// The pile that is added may be this one.
public function long add (pile other)
    long i, all
    for i = 1 to UpperBound(other.items)
        items[i] += other.items[i]
        all += other.items[i]
        touch()
    end for
    return all + other.sum
end function

public subroutine touch ()
    sum += 100
end subroutine

public function long add_items (long given[])
    items[1] = 50
    touch()
    return given[1]
end function

type pile_of_names from nonvisualobject
    string names[]
end type

type corner from nonvisualobject autoinstantiate
    double x = 1, y = 2
end type

public function double stretch (corner by)
    x += by.x
    touch_up()
    return by.x
end function

public subroutine touch_up ()
    y += 1
end subroutine

global type lentarguments from nonvisualobject
    spot own
    long numbers[]
    string text, names[]
    any held
    spot places[]
    pile_of_names others
    date days[]
end type

// These only look.
public function long sum (long given[])
    long i, all = 0
    for i = 1 to UpperBound(given)
        all += given[i]
    end for
    return all
end function

public function string shown (spot given, string behind)
    string made = given.name + String(given.x)
    made += Upper(behind)
    return made
end function

public function spot moved (spot given, long by)
    spot made
    made = given
    made.x += by
    return made
end function

// These change what they were given, hand it on, or change what it came from.
public function long changed (long given[])
    given[1] = 100
    return given[1]
end function

public function string extended (string given)
    given += "!"
    return given
end function

public function long renamed (spot given)
    given.name = "renamed"
    return given.x
end function

public function long[] handed_on (long given[])
    return given
end function

public function string same (string given)
    return given
end function

public function long behind (long given[])
    numbers[1] = 50
    return given[1]
end function

public function string beside (string given, ref string other)
    other = "other"
    return given
end function

public function long later (spot given)
    own.x = 70
    return given.x
end function

public function long change_now ()
    numbers[1] = 7
    text = "changed"
    own.x = 8
    return 1
end function

public function string all (long first[], string second, spot third, long fourth)
    return String(first[1]) + second + String(third.x) + String(fourth)
end function

public subroutine test_arguments_are_the_routines_own ()
    long i
    spot there
    for i = 1 to 4
        numbers = {1, 2, 3}
        text = "a text that is longer than a few letters"
        own.name = "own"
        own.x = 4
        sum(numbers)                        // => 6
        shown(own, text)                    // => own4A TEXT THAT IS LONGER THAN A FEW LETTERS
        there = moved(own, 2)
        there.x + own.x                     // => 10
        changed(numbers) + numbers[1]       // => 101
        extended(text) = text + "!"         // => true
        renamed(own)                        // => 4
        own.name                            // => own
        UpperBound(handed_on(numbers))      // => 3
        same(text) = text                   // => true
        behind(numbers)                     // => 1
        numbers[1]                          // => 50
        beside(text, text)                  // => a text that is longer than a few letters
        text                                // => other
        later(own)                          // => 4
        own.x                               // => 70
        numbers[1] = 1
        own.x = 4
        all(numbers, text, own, change_now())   // => 1other41
        all(numbers, text, own, 2)          // => 7changed82
    end for
end subroutine

public subroutine test_another_class_may_change_them ()
    reader who[] = {create reader, create reader, create writer, create reader, create writer}
    long i
    string said
    numbers = {1, 2}
    text = "t"
    own.x = 3
    for i = 1 to 5
        said += who[i].take(numbers, text, own) + " "
    end for
    Trim(said)                              // => 1t3 1t3 9t!9 1t3 9t!9
    String(numbers[1]) + text + String(own.x)   // => 1t3
end subroutine

public function string read_late (readonly string given, readonly spot whole)
    string others[]
    long i
    spot fresh
    own = fresh
    for i = 1 to 50
        others[i] = "the other text of this length"
    end for
    return given + whole.name
end function

public subroutine test_what_is_lent_outlives_its_owner ()
    long i
    for i = 1 to 4
        own.name = "the first text of this length"
        read_late(own.name, own) = "the first text of this lengththe first text of this length" // => true
    end for
end subroutine

public function string changed (ref string given, ref long items[], ref spot whole)
    given = "other"
    items[1] = 5
    whole.x = 6
    return "!"
end function

private function string own_changed ()
    return changed(text, numbers, own)
end function

private function string shown (readonly string given, readonly long items[], readonly spot whole, string last)
    return given + String(items[1]) + String(whole.x) + last
end function

private function string shown_lent (readonly string given, readonly long items[], readonly spot whole)
    return given + shown(given, items, whole, own_changed()) + given
end function

public subroutine test_later_operands_change_no_earlier_one ()
    string name = "a text of some length"
    long items[] = {1}
    spot whole
    whole.x = 2
    shown(name, items, whole, changed(name, items, whole))  // => a text of some length12!
    shown(name, items, whole, own_changed())                // => other56!
    name + changed(name, items, whole)                      // => other!
    name = "first"
    name + changed(name, items, whole) + name               // => first!other
    text = "mine"
    numbers = {3}
    own.x = 4
    text + own_changed()                                    // => mine!
    text = "mine"
    numbers = {3}
    own.x = 4
    shown_lent("it", numbers, own)                          // => itit34!it
    numbers[1]                                              // => 5
end subroutine

// Only the first 64 parameters can be lent.
public function long change_last (spot first,
        long n2, long n3, long n4, long n5, long n6, long n7, long n8, long n9, long n10,
        long n11, long n12, long n13, long n14, long n15, long n16, long n17, long n18, long n19,
        long n20, long n21, long n22, long n23, long n24, long n25, long n26, long n27, long n28,
        long n29, long n30, long n31, long n32, long n33, long n34, long n35, long n36, long n37,
        long n38, long n39, long n40, long n41, long n42, long n43, long n44, long n45, long n46,
        long n47, long n48, long n49, long n50, long n51, long n52, long n53, long n54, long n55,
        long n56, long n57, long n58, long n59, long n60, long n61, long n62, long n63, long n64,
        spot last)
    last.x += first.x
    return last.x
end function

public subroutine test_the_last_of_many_is_its_own ()
    long i, made
    own.x = 3
    for i = 1 to 4
        made = change_last(own, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23,
            24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 40, 41, 42, 43, 44, 45,
            46, 47, 48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 59, 60, 61, 62, 63, 64, own)
        made                                // => 6
        own.x                               // => 3
    end for
end subroutine

// These only look at what they are given, but others that they call may reach it.
public function long[] merged (long given[], long first, long last)
    long left[], right[], all[], i
    if first = last then
        all[1] = given[first]
        return all
    end if
    left = merged(given, first, (first + last - 1) / 2)
    right = merged(given, (first + last - 1) / 2 + 1, last)
    for i = 1 to UpperBound(left)
        all[UpperBound(all) + 1] = left[i]
    end for
    for i = 1 to UpperBound(right)
        all[UpperBound(all) + 1] = right[i]
    end for
    return all
end function

public function long after_change (long given[], string word, spot third)
    change_now()
    return given[1] * 100 + third.x * 10 + Len(word)
end function

public function long beside_reference (long given[], ref long others[])
    others[1] = 9
    change_now()
    return given[1]
end function

public function long of_readonly (readonly long given[], readonly string word, readonly spot third)
    return after_change(given, word, third)
end function

public function long changed_below (long given[], spot third, long depth)
    if depth > 0 then return changed_below(given, third, depth - 1) + given[1] + third.x
    given[1] = 1000
    third.x = 2000
    third.parts[2] = 5
    return given[1] + third.x + UpperBound(third.parts)
end function

public function long changed_by_method (pile given)
    given.touch()
    return given.sum
end function

public function long first_renamed (spot given[])
    given[1].x = 30
    given[1].parts[1] = 4
    change_now()
    return given[1].x + given[1].parts[1]
end function

public subroutine test_others_are_called ()
    long i, list[], result
    string word
    spot there, places[]
    pile heap
    for i = 1 to 4
        list = {1, 2, 3, 4, 5}
        word = "abc"
        there.x = 4
        numbers = {1, 2}
        text = "ab"
        own.x = 3
        UpperBound(merged(list, 1, 5)) + merged(list, 1, 5)[5]     // => 10
        after_change(list, word, there)     // => 143
        after_change(numbers, text, own)    // => 787
        numbers = {1, 2}
        own.x = 3
        after_change(numbers, "ab", own)    // => 132
        numbers = {1, 2}
        of_readonly(numbers, word, there)   // => 143
        numbers[1]                          // => 7
        beside_reference(list, list)        // => 1
        list[1]                             // => 9
        changed_below(list, there, 2)       // => 3028
        list[1] + there.x                   // => 13
        UpperBound(there.parts)             // => 0
        heap.items = {1, 2, 3}
        heap.sum = 5
        heap.add(heap)                      // => 11
        heap.items[3] + heap.sum            // => 311
        heap.add_items(heap.items)          // => 2
        heap.items = {1}
        changed_by_method(heap)             // => 505
        heap.sum                            // => 405
        all(list, word, there, changed(list) + renamed(there))     // => 9abc4104
        places[1].x = 2
        places[1].parts[1] = 1
        first_renamed(places)               // => 34
        places[1].x + places[1].parts[1]    // => 3
    end for
end subroutine

public subroutine test_structures_change_themselves ()
    long i
    corner one, two, many[]
    many[2].x = 5
    for i = 1 to 4
        one.x = 2
        two.x = 3
        one.stretch(two)                    // => double 3
        one.stretch(one)                    // => double 5
        many[2].x = 5
        many[2].stretch(one)                // => double 10
        many[2].stretch(many[2])            // => double 15
        two.x + one.x + many[2].x           // => double 43
    end for
end subroutine

private subroutine change_place (long which)
    string none[], fillers[]
    spot fresh, nowhere[]
    long i
    case which
        when 1
            text = "another text of that length"
        when 2
            names[2] += " that grows by many letters"
        when 3
            names = none
        when 4
            own = fresh
        when 5
            places[1] = fresh
            places = nowhere
        when 6
            held = 5
        when 7
            others = create pile_of_names
    end case
    for i = 1 to 9
        fillers[i] = "a filler of the same length " + String(i)
    end for
end subroutine

// It only looks at the text, whose place changes meanwhile.
private function string after_change (string given, long which)
    change_place(which)
    return given + "!"
end function

private function string twice_after_change (string given, string again)
    change_place(1)
    return given + again
end function

private function string handed_on_after_change (string given)
    return after_change(given, 1) + given
end function

public subroutine test_texts_outlive_their_places ()
    long i
    string first
    for i = 1 to 4
        first = "a text in a block of its own " + String(i)
        text = first
        names = {"", first}
        own.name = first
        places[1].name = first
        held = first
        others = create pile_of_names
        others.names[3] = first
        after_change(text, 1) = first + "!"             // => true
        text = first
        twice_after_change(text, text) = first + first  // => true
        text = first
        handed_on_after_change(text) = first + "!" + first  // => true
        text                                            // => another text of that length
        after_change(names[2], 2) = first + "!"         // => true
        names[2] = first
        after_change(names[2], 3) = first + "!"         // => true
        after_change(own.name, 4) = first + "!"         // => true
        after_change(places[1].name, 5) = first + "!"   // => true
        after_change(held, 6) = first + "!"             // => true
        after_change(others.names[3], 7) = first + "!"  // => true
    end for
end subroutine

private function string last_name (readonly spot all[])
    return all[UpperBound(all)].name + String(LowerBound(all))
end function

private function long item_of (readonly long all[], long index)
    return all[index]
end function

// Another variable may take over what nobody reads again.
private function long marked (long given[])
    long own_items[]
    own_items[2] = 3
    own_items = given
    own_items[1] = 90
    return own_items[1] + own_items[2]
end function

// Who only looks sees the items where they are. Another routine at the same call may change them.
public subroutine test_arrays_lose_their_bounds ()
    long numbers[0 to 2], many[300], i
    spot spots[5 to 6], third
    reader readers[2]
    string all
    readers[1] = create reader
    readers[2] = create writer
    numbers[0] = 1
    numbers[1] = 2
    many[300] = 8
    for i = 1 to 6
        spots[6].name = "s" + String(i)
        all += last_name(spots) + " " + readers[i / 4 + 1].take(numbers, "t", third) + " "
    end for
    all                                             // => "s11 1t0 s21 1t0 s31 1t0 s41 9t!9 s51 9t!9 s61 9t!9 "
    marked(numbers)                                 // => 92
    numbers[0]                                      // => 1
    item_of(many, 300)                              // => 8
    item_of(numbers, 3)                             // => 0
    item_of(numbers, 4)                             // => error 3
end subroutine

// Each routine is lent what the next one replaces.
public function long kept (string given, string list[], any what, date day, long depth)
    long deeper
    string mine = "level " + String(depth), next = "level " + String(depth - 1), line = next + "0"
    text = next
    names = {next}
    held = next
    days[1] = RelativeDate(Date(2026, 1, 1), depth - 1)
    if depth > 0 then
        line = text + String(kept(text, names, held, days[1], depth - 1))
        deeper = depth
    end if
    if given <> mine or list[1] <> mine or what <> mine or day <> RelativeDate(Date(2026, 1, 1), depth) then return -1
    if line <> next + String(deeper) then return -2
    return deeper + 1
end function

public subroutine test_deep_recursions_keep_what_they_were_lent ()
    long i
    for i = 1 to 4
        text = "level 500"
        names = {text}
        held = text
        days[1] = RelativeDate(Date(2026, 1, 1), 500)
        kept(text, names, held, days[1], 500)       // => 501
    end for
end subroutine
