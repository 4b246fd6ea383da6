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

global type lentarguments from nonvisualobject
    spot own
    long numbers[]
    string text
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
