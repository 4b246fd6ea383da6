// A structure that is assigned takes values, and stays apart from the one that they came from.
type line from structure
    string text
    double price
    decimal{2} tax
    date due
    any more
    long count
end type

type told from nonvisualobject autoinstantiate
    long number
end type

event destructor
    log += String(number)
end event

global type assigned from nonvisualobject
    line kept
end type

shared string log

public function string shown (readonly line given)
    string numbers = String(given.price) + " " + String(given.tax) + " " + String(given.count)
    return given.text + " " + numbers + " " + String(given.due, "d.m.") + " " + String(given.more)
end function

public subroutine test_items_move_within_an_array ()
    line lines[], moving
    long i, round
    for round = 1 to 3
        for i = 1 to 4
            lines[i].text = Fill("abc", i * 3)
            lines[i].price = i / 4
            lines[i].tax = i * 1.25
            lines[i].due = RelativeDate(Date(2024, 2, 27), i)
            lines[i].more = "more " + String(i)
            lines[i].count = i
        end for
        moving = lines[1]
        for i = 1 to 3
            lines[i] = lines[i + 1]
        end for
        lines[4] = moving
        kept = lines[4]
        moving.text = "changed"
        lines[4].count = 9
        lines[2].more = 5
    end for
    shown(lines[1])         // => abcabc 0.5 2.50 2 29.2. more 2
    shown(lines[2])         // => abcabcabc 0.75 3.75 3 1.3. 5
    shown(lines[4])         // => abc 0.25 1.25 9 28.2. more 1
    shown(kept)             // => abc 0.25 1.25 1 28.2. more 1
end subroutine

public function long changed ()
    line other
    other.count = 7
    kept = other
    return 1
end function

public subroutine test_what_is_being_read_stays_as_it_was ()
    long i
    for i = 1 to 3
        kept.count = 5
        kept.text = "read before"
        kept.text + String(changed()) + kept.text   // => read before1
        kept.count = 5
        kept.count + changed() + kept.count         // => 13
    end for
end subroutine

public subroutine test_the_replaced_one_ends_with_its_event ()
    told a, b, c[2]
    a.number = 1
    b.number = 2
    c[2].number = 3
    log = ""
    b = a
    c[2] = b
    log                     // => 23
end subroutine
