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
