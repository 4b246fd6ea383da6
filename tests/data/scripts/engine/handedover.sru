// What routines and variables are given does not reach into what is not theirs.
type spot from structure
    long x
end type

type holder from nonvisualobject
    string name = "holder"
end type

public function string through_parts ()
    first = create first
    return first.ask_sibling()
end function

type first from nonvisualobject within holder
end type

public function string ask_sibling ()
    second other = create second
    return other.owner()
end function

type second from nonvisualobject within holder
end type

public function string owner ()
    return name
end function

global type handedover from nonvisualobject
    long seen
    kernobject kept
    holder owner
end type

public subroutine test_the_parent_of_a_part_is_of_the_class_around_it ()
    holder whole = create holder
    whole.through_parts()       // => holder
    second orphan = create second
    orphan.owner()              // => error 43
end subroutine

public function string listed (long first, ...)
    long number
    string text = "own"
    return text + String(first + number)
end function

public subroutine test_further_arguments_are_dropped ()
    long i
    for i = 1 to 2
        listed(1)                           // => own1
        listed(1, 2)                        // => own1
        listed(1, "a" + String(i), 3, 4, this)  // => own1
        this.dynamic listed(1, 2, 3, "b")   // => own1
    end for
end subroutine

public subroutine rename (ref any it)
    it = "text"
end subroutine

public subroutine test_an_any_by_reference_in_a_call_by_name ()
    any held = 5
    long number
    this.dynamic rename(held)
    held                            // => string text
    this.dynamic rename(number)     // fails 65
end subroutine

public subroutine test_computing_with_an_any_leaves_the_other_operand ()
    any held = "a"
    string text = "b"
    date day = Date("2026-12-24")
    held + text + "c"               // => abc
    text = held                     // => false
    held = "a"                      // => true
    held = day                      // => error 40
    text + String(Year(day))        // => b2026
end subroutine

public subroutine look (readonly spot it)
    seen = it.x
end subroutine

public subroutine test_a_posted_call_has_its_own_structure ()
    spot it
    it.x = 1
    post look(it)
    it.x = 2
    Yield()
    seen                        // => 1
end subroutine

public function decimal stored_in (decimal numbers[])
    numbers[1] = 1.23456
    return numbers[1]
end function

public subroutine test_items_take_the_places_of_their_array ()
    decimal{2} cents[] = {1}
    decimal free[] = cents
    long i
    free[1] = 1.23456
    free[1]                     // => 1.23456
    for i = 1 to 2
        stored_in(cents)        // => 1.23456
    end for
    cents = free
    cents[1]                    // => 1.23
    cents[1] = 2.345678
    cents[1]                    // => 2.35
end subroutine

public subroutine test_a_structure_is_not_destroyed ()
    spot it
    it.x = 3
    kernobject same = it
    destroy same
    it.x                        // => 3
end subroutine

type named from structure
    string name
    long x
end type

public function named made (long x)
    named it
    it.name = "made " + String(x)
    it.x = x
    return it
end function

public function named same_of (named it)
    return it
end function

public function named kept_of (long x)
    named it
    it.x = x
    kept = it
    return it
end function

public function named changed_behind_its_back ()
    named it
    it.x = 1
    try
        return it
    finally
        it.x = 2
    end try
end function

public subroutine test_a_structure_that_a_function_gives_is_the_receivers ()
    named a, b
    long i
    for i = 1 to 3
        a = made(i)
        b = same_of(a)
        b.x += 10
        a.name = "made " + String(i)                    // => true
        b.x - a.x                                       // => 10
        a = kept_of(i)
        a.x = 7
        this.dynamic x_of(kept) = i                     // => true
        b = changed_behind_its_back()
        b.x                                             // => 1
    end for
end subroutine

public function long x_of (named it)
    return it.x
end function

public function string renamed (string old, string by)
    owner.name = by
    return old + "/" + owner.name
end function

public subroutine test_a_text_outlives_the_field_that_it_was_taken_from ()
    long i
    owner = create holder
    for i = 1 to 3
        owner.name = "first" + String(i)
        renamed(owner.name, "a") = "first" + String(i) + "/a"               // => true
        owner.name + renamed(owner.name, "longer than before") = "aa/longer than before"    // => true
    end for
end subroutine

public function string[] completed (string given[], ref string also[])
    string result[]
    result = given
    result[2] = "2"
    try
        return result
    finally
        result[1] = "later"
        also = result
    end try
end function

public subroutine test_an_array_that_a_function_gives_is_the_receivers ()
    string a[], b[]
    long i
    for i = 1 to 3
        a = {"1"}
        b = completed(a, a)
        b[1] + b[2] + a[1]      // => 12later
        b = completed(b, b)
        b[1] + b[2]             // => 12
        a[1] = "own"
        completed(a, b)
        b[1] + a[1]             // => laterown
    end for
end subroutine
