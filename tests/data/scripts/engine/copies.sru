// Structures and arrays are values: what is assigned stays apart from where it came from, also where it takes the
// place of what was there.
type spot from structure
    long x
    string name
    decimal{2} price
end type

type node from structure
    string name
    spot at
    long marks[3]
    string words[]
    node kids[]
end type

type entry from structure
    string name
    long amount
end type

type loan from structure
    shelf where
    string name
end type

type order from structure
    long number
    entry entries[]
    string notes[]
end type

type shelf from nonvisualobject
    string names[]
    long numbers[]
    spot spots[]
    spot first
end type

global type copies from nonvisualobject
    shelf held
end type

public function string shown (readonly node given)
    string all
    long i
    all = given.name + String(given.at.x) + given.at.name + String(given.marks[2])
    for i = 1 to UpperBound(given.words)
        all += given.words[i]
    end for
    for i = 1 to UpperBound(given.kids)
        all += "(" + shown(given.kids[i]) + ")"
    end for
    return all
end function

public function node grown (string name, long kids)
    node made
    long i
    made.name = name
    made.at.x = kids
    made.at.name = Lower(name)
    made.marks[2] = kids * 2
    made.words[2] = name + "!"
    for i = 1 to kids
        made.kids[i].name = name + String(i)
    end for
    return made
end function

public subroutine test_nodes ()
    node a, b, all[]
    long i
    for i = 1 to 3
        a = grown("A", 2)
        b = a
        b.at.name = "other"
        b.kids[1].name = "changed"
        b.marks[2] = 7
        b.words[1] = "w"
        shown(a)                    // => "A2a4A!(A100)(A200)"
        shown(b)                    // => "A2other7wA!(changed00)(A200)"
        // One that lies in the other.
        a = a.kids[2]
        shown(a)                    // => "A200"
        b.kids[1] = b
        shown(b)                    // => "A2other7wA!(A2other7wA!(changed00)(A200))(A200)"
        b = b.kids[1].kids[1]
        shown(b)                    // => "changed00"
        all[3] = grown("B", 1)
        all[1] = all[3]
        all[3].name = "C"
        shown(all[1]) + shown(all[2]) + shown(all[3])       // => "B1b2B!(B100)00C1b2B!(B100)"
        all[2].kids = all[1].kids
        all[2].kids[1].name = "D"
        shown(all[1]) + shown(all[2])                       // => "B1b2B!(B100)00(D00)"
        all = all[2].kids
        UpperBound(all)             // => 1
        shown(all[1])               // => "D00"
    end for
end subroutine

public subroutine swap (ref spot list[], long i, long j)
    spot kept
    kept = list[i]
    list[i] = list[j]
    list[j] = kept
end subroutine

public subroutine test_spots ()
    spot list[], other[], none[]
    long i
    for i = 1 to 3
        list = none
        list[2].name = "two" + Left("!", i - i)
        list[2].price = 2.25
        list[5].x = i                       // the items between are made, too
        UpperBound(list)                    // => 5
        list[4].name + String(list[4].x)    // => 0
        other = list
        swap(list, 2, 5)
        list[5].name = list[5].name + "!"
        list[5].name + String(list[5].price)        // => "two!2.25"
        list[2].x + other[5].x - 2 * i       // => 0
        other[2].name                       // => "two"
        SetNull(list[2].name)
        other[1] = list[2]
        IsNull(other[1].name)               // => boolean true
        other[1] = list[5]
        other[1].name                       // => "two!"
    end for
end subroutine

// What a routine was given stays, whatever becomes of where it lay.
public function string after_end (readonly string text)
    string others[]
    held = create shelf
    held.names[1] = "zzzzzz" + text
    others[3] = "yyyyyy" + text
    return text
end function
public function string after_shrinking (readonly string text, readonly string whole[])
    string none[], others[]
    held.names = none
    others[3] = "yyyyyy" + text
    held.names = others
    return text + whole[2]
end function
public function string after_overwriting (readonly string text)
    spot other
    other.name = "xxxxxx"
    held.spots[2] = other
    held.first = other
    return text
end function

public subroutine test_lent ()
    long i
    string n
    for i = 1 to 3
        n = "abc" + String(Len("four567"))      // no constant
        held = create shelf
        held.names[2] = n + "d"
        after_end(held.names[2])                    // => "abc7d"
        held = create shelf
        held.names[2] = n + "d"
        after_shrinking(held.names[2], held.names)  // => "abc7dabc7d"
        held.spots[2].name = n + "d"
        after_overwriting(held.spots[2].name)       // => "abc7d"
        held.first.name = n + "d"
        after_overwriting(held.first.name)          // => "abc7d"
    end for
end subroutine

// A place that a routine refers to may go: the array that had it stays as long.
public function string[] words (long count)
    string all[]
    long i
    for i = 1 to count
        all[i] = "word " + String(i)
    end for
    return all
end function
public subroutine replace_referred (ref string all[], ref string one)
    string others[]
    all = words(3)
    others = words(9)
    one = "changed"
    others[2] + others[5]           // => "word 2word 5"
end subroutine

public subroutine test_references ()
    string all[]
    long i
    for i = 1 to 3
        all = words(8)
        replace_referred(all, all[2])
        all[2] + String(UpperBound(all))    // => "word 23"
    end for
end subroutine

// An array that nobody reads again gives its items away.
public function long shorten (ref spot list[])
    spot rest[]
    long i
    for i = UpperBound(list) - 1 to 1 step -1
        rest[i] = list[i]
    end for
    list = rest
    return UpperBound(list)
end function
public function string kept_apart (ref spot list[])
    spot rest[]
    rest[1] = list[1]
    list = rest
    rest[1].name = "other"
    return list[1].name + rest[1].name
end function
public function string kept_for_errors (ref spot list[])
    spot rest[]
    long zero
    try
        rest[1] = list[2]
        list = rest
        return String(1 / zero)
    catch (runtimeerror e)
        list[1].x += 1
    end try
    return rest[1].name + String(rest[1].x)
end function
public function string in_rounds (spot list[])
    spot chosen[], none[]
    string all
    long i, k
    for i = 1 to 3
        for k = 1 to UpperBound(list)
            if k <> 2 then chosen[UpperBound(chosen) + 1] = list[k]
        end for
        all += String(UpperBound(chosen))
        list = chosen
        if i = 1 then chosen = none
    end for
    return all + String(UpperBound(list))
end function

public subroutine test_last_uses ()
    spot list[], none[]
    long i
    for i = 1 to 3
        list = none
        list[4].name = "four" + String(i)
        list[1].name = "one" + String(i)
        list[2].name = "two" + String(i)
        list[3].x = i
        shorten(list)                   // => 3
        shorten(list) + UpperBound(list)            // => 4
        list[1].name = "one" + String(i)            // => boolean true
        kept_for_errors(list) = "two" + String(i) + "0"     // => boolean true
        list[1].x                       // => 1
        kept_apart(list) = "two" + String(i) + "other"      // => boolean true
        list = none
        list[5].x = 5
        in_rounds(list)                 // => "4355"
        UpperBound(list)                // => 5
    end for
end subroutine

// Parts of items, which lie in no variable, while other routines run.
public function long counted (ref node all[])
    all[1].marks[1] ++
    all[UpperBound(all) + 1].name = "new"
    return all[1].marks[1]
end function

public subroutine test_parts ()
    node all[], none[]
    spot place
    long i
    place.name = "here"
    for i = 1 to 3
        all = none
        all[1].marks[2] = i
        all[1].marks[2] += counted(all)
        all[1].marks[3] = all[1].marks[2] * 2 + counted(all)
        all[1].marks[2] - i             // => 1
        all[1].marks[3] - 2 * i         // => 4
        all[2].words[3] = "w" + String(counted(all))
        all[2].words[3] + String(UpperBound(all[2].words))  // => "w33"
        all[1].at = place
        all[1].kids[2].at = place
        all[1].kids[2].at.x ++
        all[1].words = all[2].words
        all[2].words[3] = "x"
        shown(all[1]) = String(0) + "here" + String(i + 1) + "w3(00)(1here0)"   // => boolean true
        place.x                         // => 0
        UpperBound(all)                 // => 4
    end for
end subroutine

public function string listed (readonly order given)
    string all
    long i
    for i = 1 to UpperBound(given.entries)
        all += given.entries[i].name + String(given.entries[i].amount) + " "
    end for
    return all + String(UpperBound(given.notes))
end function
// The item is gone, and the routine still refers to it.
public function string replace_order (ref order all[], ref entry one)
    order other
    other.entries[1].name = "new"
    all[2] = other
    one.name = "late"
    one.amount ++
    return listed(all[2])
end function

public subroutine test_orders ()
    order a, b, none, all[]
    long i
    for i = 1 to 3
        a = none
        a.entries[2].name = "x" + String(i)
        a.notes[4] = "note"
        b = a
        b.entries[1].amount = 5
        b.entries[3].name = "b"
        listed(a) = "0 x" + String(i) + "0 4"               // => boolean true
        listed(b) = "5 x" + String(i) + "0 b0 4"            // => boolean true
        all[2] = b
        all[2].entries[2].amount = 7
        all[3] = all[2]
        all[3].entries[2].name += "!"
        a = all[2]
        listed(a) = "5 x" + String(i) + "7 b0 4"            // => boolean true
        listed(all[3]) = "5 x" + String(i) + "!7 b0 4"      // => boolean true
        replace_order(all, all[2].entries[2])               // => "new0 0"
        listed(all[2]) + listed(all[1])                     // => "new0 00"
        b = all[1]
        listed(b)                                           // => "0"
    end for
end subroutine

// What a structure refers to is shared, whatever becomes of the copies.
public subroutine test_shared ()
    loan one, list[], others[], none[]
    long i
    for i = 1 to 3
        one.where = create shelf
        one.where.numbers[2] = i
        SetNull(one.name)
        list = none
        list[1] = one
        list[2] = list[1]
        others = list
        others[1].name = "other"
        list[1] = others[1]
        list = none
        others = others
        others[3] = others[2]
        others[3].where.numbers[2] - i      // => 0
        IsNull(others[3].name)              // => boolean true
        one.where.numbers[1] ++
        others[1].where.numbers[1]          // => 1
        others = none
        one.where.numbers[1]                // => 1
    end for
end subroutine

// The result comes to its place last, also when the exact loop has made the item.
public function long grown_by_name ()
    held.spots[20].name = "grown"
    return 7
end function

public subroutine test_results_behind_new_items ()
    spot none[]
    held = create shelf
    grown_by_name()         // => 7
    grown_by_name()         // => 7
    grown_by_name()         // => 7
    held.spots = none
    grown_by_name()         // => 7
    held.spots = none
    grown_by_name()         // => 7
end subroutine
