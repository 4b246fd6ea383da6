// Every kind of place with every kind of value. Each test goes round, since a step links itself when it first
// runs.
global type places from nonvisualobject
    long number, numbers[], grid[2, 0 to 2]
    double ratio
    decimal{2} money
    longlong big
    string text, texts[]
    cell held, cells[]
    any anything
    shape shapes[2, 2]
end type

shared long s_number
shared double s_ratio
shared decimal{1} s_money
shared string s_text
shared cell s_cell
shared shape s_shape
shared long ended

public function long one ()
    return 1
end function

public function string word ()
    return "w"
end function

public subroutine change (ref long n, ref double d, ref decimal{2} m, ref string s, ref cell c)
    n += one()
    n++
    d = d * 2
    m += 0.125
    s += word()
    s = s + "." + s
    c = create cell
    c.number = n
end subroutine

public subroutine test_shared_variables ()
    long i
    for i = 1 to 3
        s_number = 5
        s_number += one()
        s_ratio = 0.5
        s_ratio += one()
        s_money = 1.26
        s_text = "a"
        s_text += "b"
        s_text += word()
        s_cell = create cell
        s_cell.number = s_number
        s_cell.number                           // => long 6
        s_ratio                                 // => double 1.5
        s_money                                 // => 1.3
        s_text                                  // => abw
        s_number = null
        s_ratio = null
        s_text = null
        IsNull(s_number + 1) and IsNull(s_ratio * 2) and IsNull(s_text + "x")  // => true
    end for
end subroutine

public subroutine change_items (ref long given[], ref cell others[])
    double d[2 to 3]
    decimal{2} m[]
    string s[]
    long table[2, 2], unknown
    unknown = null
    change(given[2], d[3], m[1], s[3], others[1])
    given[2] + others[1].number                 // => long 4
    d[3] + m[1] + Len(s[3])                     // => 3.13
    UpperBound(s)                               // => long 3
    change(table[2, 1], d[2], m[2], s[1], others[2])
    table[2, 1] * 10 + table[1, 2]              // => long 20
    change(given[0], d[2], m[2], s[1], others[2])        // fails 3
    change(given[1], d[4], m[2], s[1], others[2])        // fails 3
    change(given[unknown], d[2], m[2], s[1], others[2])  // fails 8
end subroutine

public subroutine test_references_to_items ()
    long i, mine[]
    cell others[]
    for i = 1 to 3
        mine[2] = 0
        change_items(mine, others)
    end for
    mine[2]                                     // => long 2
end subroutine

public subroutine test_fields ()
    long i
    places other
    other = this
    for i = 1 to 3
        number = 1
        other.number += one()
        ratio = null
        ratio = 0.25
        other.ratio *= one() + 1
        money = 2.345
        other.money -= one()
        big = 4000000000
        other.big += one()
        text = "a"
        other.text += word()
        text += text
        anything = 5
        other.anything = "five"
        number                                  // => long 2
        other.ratio                             // => double 0.5
        money                                   // => 1.35
        other.big                               // => longlong 4000000001
        other.text                              // => awaw
        anything                                // => string five
    end for
end subroutine

public function long emptied (places whose, long given)
    long none[]
    whose.numbers = none
    whose.number++
    return given
end function

public function long dropped (places whose, long given)
    cell none
    whose.held = none
    return given
end function

public function string ended (places which)
    destroy which
    return "late"
end function

public function long destroyed (cell which)
    destroy which
    return 1
end function

public function long counted (ref long n)
    n++
    return n
end function

// The item is looked for after the call.
public subroutine test_items_that_calls_fill ()
    long i, n
    places other
    for i = 1 to 3
        other = create places
        numbers[2] = one()
        numbers[3] = emptied(this, 7)
        numbers[3] * 10 + UpperBound(numbers)   // => long 73
        other.numbers[2] = emptied(other, 5)
        other.numbers[2] += emptied(other, 4)
        other.numbers[2] * 10 + other.numbers[1] + other.number  // => long 42
        n = 1
        other.numbers[n] = counted(n)
        other.numbers[1] * 10 + n               // => long 22
        other.texts[i + 1] = word()
        other.texts[i + 1] += word()
        other.texts[i + 1] + String(UpperBound(other.texts) - i)  // => ww1
        other.cells[i] = create cell
        other.cells[i].number = one()
        cells[i] = other.cells[i]
        cells[i].number                         // => long 1
        other.cells[i].number = emptied(other, 6)
        other.cells[i].number += one()
        cells[i].number                         // => long 7
        s_shape.centre = create cell
        s_shape.centre.number = i
        shapes[2, 1] = s_shape
        other.shapes[1, 2] = shapes[2, 1]
        other.shapes[1, 2].centre.number - i    // => long 0
        other.held = create cell
        other.held.number = dropped(other, 3)
        IsValid(other.held)                     // => false
        numbers[0] = one()                      // fails 3
        other.numbers[0] = emptied(other, 1)    // fails 3
        other.number                            // => long 4
        other.texts[1] = ended(other)           // fails 2
        other = create places
        other.held = create cell
        other.held.number = destroyed(other.held)  // fails 2
    end for
end subroutine

public subroutine test_references ()
    long i, n, ns[2]
    double d
    decimal{2} m
    string s
    cell c
    for i = 1 to 3
        n = 1
        d = 1.5
        m = 1
        s = "s"
        change(n, d, m, s, c)
        String(n) + " " + String(d) + " " + String(m) + " " + s + " " + String(c.number)  // => 3 3 1.13 sw.sw 3
        number = 1
        ratio = 1
        money = 0
        text = ""
        change(number, ratio, money, text, held)
        String(number) + String(ratio) + String(money) + text + String(held.number)  // => 320.13w.w3
        ns[2] = 7
        texts[2] = "t"
        change(ns[2], d, m, texts[2], cells[1])
        String(ns[2]) + texts[2] + String(cells[1].number)  // => 9tw.tw9
    end for
end subroutine

private function double one_more ()
    number++
    s_number++
    return 1.75
end function

// What the function has changed is there when its result is added; the fraction is lost only then.
public subroutine test_fractions_added_to_whole_numbers ()
    long i
    for i = 1 to 3
        number = 5
        s_number = 5
        number += one_more()
        this.number -= one_more() / 2
        s_number += one_more() * 2
        number                                  // => long 8
        s_number                                // => long 11
    end for
end subroutine

// The subscripts are computed between array and item.
private function string shift_items (ref long given[], ref string names[], long by)
    long i, nothing, zero
    nothing = null
    for i = UpperBound(given) to 1 step -1
        if given[i * 2 - i] > 1 then given[i + by] = given[i + by - 1] + given[i - zero]
        names[i + by] = names[i * 1] + String(given[i + by])
    end for
    try
        given[by - 1] = 1 / zero
    catch (runtimeerror e)
        names[by + 1] += String(e.number)
    end try
    given[by - i] = given[by + nothing]
    return names[by + 1]
end function

public subroutine test_computed_subscripts ()
    long i, given[]
    string names[]
    for i = 1 to 30
        given = {1, 2, 3}
        names = {"a", "b", "c"}
        shift_items(given, names, 1)            // => error 8
        names[1] + names[2] + names[3] + names[4]  // => aa23b4c6
        UpperBound(given)                       // => 4
        given[1] * 1000 + given[2] * 100 + given[3] * 10 + given[4]  // => 1246
        shift_items(given, names, -2)           // => error 3
    end for
end subroutine

public subroutine test_items ()
    long i, zero, nothing, local[], table[0 to 1, 3]
    int small = 2
    double ratios[2]
    decimal{1} amounts[]
    string names[]
    nothing = null
    for i = 1 to 20
        local[i] = i
        numbers[i] = local[i] * 2
        numbers[i] += one()
        amounts[i] = i / 8
        names[i] = "n" + String(i)
        names[i] += "!"
        texts[i] = names[i] + names[1]
        ratios[small] = i
        table[1, small] = i
        grid[small, 0] = table[1, small] + grid[small, 0]
        // The subscript is still known when the value has failed, or was null.
        local[local[1] + 1] = 1 / zero          // fails 1
        numbers[small + local[1]] = Mod(1, zero)  // fails 1
        local[small] = nothing
        IsNull(local[2])                        // => true
        local[small] = 2
        local[nothing] = 1                      // fails 8
        table[2, 1] = 1                         // fails 3
        grid[1, small + 1]                      // => error 3
        local[i + 5]                            // => error 3
    end for
    local[2000000000] = 1                       // fails 108
    UpperBound(local)                           // => 20
    numbers[20]                                 // => 41
    amounts[19]                                 // => 2.4
    texts[20]                                   // => n20!n1!
    ratios[2]                                   // => double 20
    grid[2, 0]                                  // => 210
    UpperBound(names) + UpperBound(table)       // => 21
end subroutine

public function long destroy_it (cell c)
    destroy c
    return 1
end function

public subroutine test_objects_end_with_their_last_place ()
    long i
    cell a, row[2]
    for i = 1 to 3
        ended = 0
        a = create noisy
        held = a
        row[1] = held
        s_cell = row[1]
        a = null
        held = a
        row[1] = row[2]
        s_cell = s_cell
        ended                                   // => 0
        s_cell = create cell
        ended                                   // => 1
        a = create cell
        a.next = create noisy
        a = a.next
        ended                                   // => 1
        a = a.next
        ended                                   // => 2
        a.number = 1                            // fails 2
        a = create cell
        a.number = destroy_it(a)                // fails 2
    end for
end subroutine

// The number goes straight to a place that may be gone by then, or is one of the system's.
public subroutine test_numbers_joined_late ()
    cell a = create cell
    string told
    long i
    for i = 1 to 3
        a.database = create transaction
        a.database.messagetext = word() + String(i)
        a.database.messagetext += String(i)
        told += a.database.messagetext
        a.next = create cell
        a.next.label = String(destroy_it(a.next)) + String(i)  // fails 2
    end for
    told                                        // => w11w22w33
end subroutine

type cell from nonvisualobject
    long number
    string label
    transaction database
    cell next
end type

type shape from structure
    cell centre
    string name
end type

type noisy from cell
end type

on noisy.destroy
    ended++
end on
