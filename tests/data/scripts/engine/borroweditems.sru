// What a routine gets by value stays as it is, whatever others do meanwhile to the field that it came from.
type thing from nonvisualobject
    long number
end type

type row from structure
    long x
    string name, names[]
end type

type shelf from nonvisualobject
    long numbers[]
    row rows[]
end type

public function long[] all ()
    return numbers
end function

public function row[] all_rows ()
    return rows
end function

public function long first_of (long given[], borroweditems place)
    place.shelves[1] = create shelf
    return given[1] + given[3]
end function

global type borroweditems from nonvisualobject
    long numbers[], kept[]
    string names[]
    date days[]
    thing things[]
    shelf shelves[]
end type

public subroutine fill ()
    long i
    numbers = {1, 2, 3}
    names = {"a text of some length", "two", "three"}
    days = {Date("2026-01-01"), Date("2026-01-02"), Date("2026-01-03")}
    for i = 1 to 3
        things[i] = create thing
        things[i].number = i
    end for
end subroutine

public function string shown (readonly long n[], readonly string s[], readonly date d[], readonly thing t[])
    long i
    string text
    for i = 1 to UpperBound(n)
        text += String(n[i]) + Left(s[i], 2) + String(Day(d[i])) + String(t[i].number) + " "
    end for
    return text
end function

public subroutine disturb (long how)
    long i, no_numbers[]
    string no_names[]
    date no_days[]
    thing nothing[], other
    case how
        when 1
            numbers[2] = 50
            names[2] = "fifty"
            days[2] = Date("2026-01-15")
            things[2] = create thing
        when 2
            numbers[2]++
            names[2] += "!"
            names[1] += " and more"
        when 3
            for i = 4 to 40
                numbers[i] = i
                names[i] = String(i)
                days[i] = days[i - 1]
                things[i] = things[i - 1]
            end for
        when 4
            numbers = no_numbers
            names = no_names
            days = no_days
            things = nothing
        when 5
            numbers = {7, 8}
            names = {"x"}
            days = {Date("2026-02-20")}
            things = {create thing}
        when 6
            change_item(numbers[1], names[1])
            change_items(numbers, names)
        when 7
            SetNull(numbers)
            names[UpperBound(names) + 1] = names[1]
            other = things[1]
            things[1] = things[3]
            things[3] = other
        when 8
            numbers[2] = UpperBound(numbers) + numbers[3]
            names[1] = names[3] + names[2]
            disturb(3)
            disturb(4)
    end case
end subroutine

public subroutine change_item (ref long number, ref string name)
    number = 60
    name = "sixty"
end subroutine

public subroutine change_items (ref long n[], ref string s[])
    n[3] = 70
    s[3] += "seventy"
    s[9] = "nine"
end subroutine

// What is read before the disturbance is not changed by it either.
public function string look (long n[], string s[], date d[], thing t[], long how)
    string before
    before = shown(n, s, d, t)
    before = s[1] + before + shown_after(s[1], t[1], how) + s[1]
    return before + shown(n, s, d, t) + String(UpperBound(n))
end function

public function string shown_after (string text, thing it, long how)
    disturb(how)
    return text + String(it.number)
end function

public subroutine test_fields_are_disturbed ()
    long round, how
    string first, text
    for round = 1 to 3
        fill()
        first = look(numbers, names, days, things, 0)
        for how = 1 to 8
            fill()
            text = look(numbers, names, days, things, how)
            text = first                    // => true
        end for
    end for
    first                                   // => a text of some length1a 11 2tw22 3th33 a text of some length1a text of some length1a 11 2tw22 3th33 3
end subroutine

public function long twice (long a[], long b[], long how)
    disturb(how)
    return a[1] + b[2] * 10 + UpperBound(a) * 100 + UpperBound(b) * 1000
end function

public function long beside (long given[], ref long one)
    one = 5
    disturb(0)
    return given[1]
end function

public function long keep (long given[])
    kept = given
    disturb(1)
    return kept[2] + given[2]
end function

public function long failing (long given[], long zero)
    disturb(0)
    return given[1] / zero
end function

public function long handed_on (long given[], long depth)
    if depth > 0 then return handed_on(given, depth - 1) + twice(given, numbers, 0) + given[1]
    disturb(1)
    return given[2]
end function

public subroutine test_all_ends_well ()
    long i
    for i = 1 to 4
        fill()
        twice(numbers, numbers, 0)          // => 3321
        twice(numbers, numbers, 4)          // => 3321
        fill()
        beside(numbers, numbers[1])         // => 1
        numbers[1]                          // => 5
        keep(numbers)                       // => 4
        numbers[2]                          // => 50
        failing(numbers, 0)                 // => error 1
        numbers[2] = 2
        handed_on(numbers, 2)               // => 7622
        numbers[2]                          // => 50
        numbers[4] = 4
        UpperBound(numbers)                 // => 4
    end for
end subroutine

public function long end_shelf (long given[])
    shelf none
    shelves[1] = none
    return given[1] + given[3]
end function

public subroutine test_the_owner_ends ()
    long i
    for i = 1 to 4
        shelves[1] = create shelf
        shelves[1].numbers = {1, 2, 3}
        end_shelf(shelves[1].numbers)       // => 4
        shelves[1] = create shelf
        shelves[1].numbers = {1, 2, 3}
        shelves[1].first_of(shelves[1].numbers, this)   // => 4
        UpperBound(shelves[1].numbers)      // => 0
    end for
end subroutine

public subroutine disturb_rows (long how)
    row other, none[]
    other.x = 50
    case how
        when 1
            shelves[1].rows[2].x = 50
            shelves[1].rows[2].name += "!"
        when 2
            shelves[1].rows[2] = other
            shelves[1].rows[3] = shelves[1].rows[1]
        when 3
            shelves[1].rows = none
        when 4
            change_row(shelves[1].rows[1])
            shelves[1].rows[20] = other
        when 5
            change_rows(shelves[1].rows)
            shelves[1] = create shelf
    end case
end subroutine

public subroutine change_row (ref row given)
    given.x = 60
end subroutine

public subroutine change_rows (ref row given[])
    given[1].x = 70
    given[2].name = "seventy"
end subroutine

public function string shown_rows (row given[], long how)
    string text
    long i
    for i = 1 to UpperBound(given)
        text += given[i].name + String(given[i].x) + " "
        if i = 1 then disturb_rows(how)
    end for
    return text
end function

public function shelf filled ()
    shelf made
    made = create shelf
    made.numbers = {1, 2, 3}
    made.rows[3].name = "three"
    made.rows[2].x = 2
    made.rows[1].name = "one"
    return made
end function

public subroutine test_structures_are_disturbed ()
    long i
    for i = 0 to 15
        shelves[1] = filled()
        shown_rows(shelves[1].rows, Mod(i, 6))  // => "one0 2 three0 "
    end for
end subroutine

// What a function gives back is looked at where it lies.
public subroutine test_results ()
    long i, list[]
    row rows[]
    for i = 1 to 4
        shelves[1] = filled()
        shelves[1].all()[2] + UpperBound(shelves[1].all())  // => 5
        shelves[1].all()[UpperBound(shelves[1].all())]      // => 3
        shelves[1].all_rows()[3].name + String(shelves[1].all_rows()[2].x)  // => three2
        filled().all()[3]                   // => 3
        filled().all_rows()[3].name         // => three
        UpperBound(filled().all_rows())     // => 3
        list = shelves[1].all()
        rows = shelves[1].all_rows()
        list[1] = 9
        rows[1].x = 9
        shelves[1].numbers[2] = 8
        shelves[1].all()[1] + list[2] + shelves[1].rows[1].x    // => 3
        shelves[1].all()[4]                 // => error 3
    end for
end subroutine

// A reference may lead into what another parameter is a copy of.
public function string changed_parts (ref long x, ref string names[], row given[], long list[])
    x = 60
    names[1] = "changed"
    disturb(0)
    return String(given[2].x) + given[2].names[1] + String(list[1])
end function
public function string changed_item (long list[], row one, ref long x)
    x = 60
    disturb(0)
    return String(list[1]) + String(one.x)
end function

public subroutine test_references_to_parts ()
    long i, own_numbers[]
    row own[], one
    for i = 1 to 4
        shelves[1] = create shelf
        shelves[1].numbers[1] = 1
        shelves[1].rows[2].x = 2
        shelves[1].rows[2].names[1] = "one"
        own = shelves[1].rows
        one = own[2]
        own_numbers = shelves[1].numbers
        changed_parts(shelves[1].rows[2].x, shelves[1].rows[2].names, shelves[1].rows, own_numbers)  // => 2one1
        changed_parts(own[2].x, own[2].names, own, own_numbers)     // => 2one1
        own[2].names[1] + shelves[1].rows[2].names[1]               // => changedchanged
        changed_item(own_numbers, one, own_numbers[1])              // => 12
        changed_item(own_numbers, one, one.x)                       // => 602
        one.x                                                       // => 60
    end for
end subroutine
