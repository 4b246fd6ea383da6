// An item that waits as an argument keeps its memory when a further argument replaces its array.
type marked from nonvisualobject
    string name
end type

type weight from structure
    decimal{2} net
end type

type box from structure
    weight load
end type

shared box boxes[]
shared string seen
shared marked members[]

on marked.destroy
    seen += name + "."
end on

global type waitingitems from nonvisualobject
    private double amounts[]
    private date days[]
end type

private function double renew (double amount)
    double others[]
    others[1] = amount
    amounts = others
    return amount
end function

private function double kept (ref double item, double amount)
    double others[]
    long i
    item = amount
    for i = 1 to 8
        others[i] = i
    end for
    return item
end function

private function double failed (ref double item, double amount, long divisor)
    return item
end function

public subroutine test_replaced_arrays ()
    long i, none
    for i = 1 to 50
        kept(amounts[2], renew(i)) = i          // => boolean true
        amounts[1] = i                          // => boolean true
        failed(amounts[3], renew(i), 1 / none)  // fails 1
    end for
end subroutine

private function long refill (string name)
    marked others[]
    others[1] = create marked
    others[1].name = name
    members = others
    return 1
end function

private function long used (ref marked item, long divisor)
    seen += "("
    return 1 / divisor
end function

public subroutine test_the_array_ends_with_the_call ()
    long i
    for i = 1 to 4
        refill("a")
        seen = ""
        used(members[1], refill("b"))           // => long 1
        seen                                    // => (a.
        used(members[1], refill("c") - 1)       // => error 1
        seen                                    // => (a.(b.
        used(members[1], refill("d") / 0)       // => error 1
        seen                                    // => (a.(b.c.
    end for
end subroutine

private function long weigh (ref date day, ref decimal{2} net)
    return 1
end function

public subroutine test_nothing_is_made_behind_a_missing_array ()
    box none[]
    long i
    days = null
    for i = 1 to 4
        boxes[1].load.net = 1
        boxes = none
        weigh(days[1], boxes[1].load.net)       // => error 46
        UpperBound(boxes)                       // => long 0
    end for
end subroutine
