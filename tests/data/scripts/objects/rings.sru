// Objects that only each other lead to, which a long script leaves behind while it goes on.
// many objects
type node from nonvisualobject
    node other
    string name
    any more
end type

type guarded from node
end type

on guarded.destroy
    ended++
    call super::destroy
end on

global type rings from nonvisualobject
    node kept[]
end type

shared long ended = 0

// Leaves all rings behind but every hundredth, which something still leads to.
private function long make (long count, string class_name)
    node a, b
    any held
    long i, result
    for i = 1 to count
        if class_name = "guarded" then
            a = create guarded
        else
            a = create node
        end if
        a.name = "ring " + String(i)
        b = pair(a)
        if Mod(i, 100) = 0 then kept[UpperBound(kept) + 1] = b
        if i = 7 then held = b
        result += Len(partner(create node, a).name)
    end for
    b = held
    return result + Len(b.other.name)
end function

private function node pair (node a)
    a.other = create node
    a.other.other = a
    a.other.more = a
    return a.other
end function

private function node partner (node fresh, node a)
    fresh.other = create node
    fresh.other.other = fresh
    fresh.name = a.name
    return fresh.other.other
end function

// The text is that of an object that nothing leads to any more when the next one is made.
private function node named (long i)
    node a
    a = create node
    a.name = "name " + String(i)
    a.more = "more " + String(i)
    return pair(a).other
end function

private function long joined (string name, node fresh, string more)
    return Len(name) + Len(more) + Len(fresh.name)
end function

public subroutine test_operands_of_the_same_expression_stay ()
    long i, wrong
    for i = 10000 to 60000
        if joined(named(i).name, create node, named(i).name) <> 20 then wrong++
        if named(i).name + partner(create node, named(i)).name <> "name " + String(i) + "name " + String(i) then wrong++
    end for
    wrong                                   // => 0
end subroutine

public subroutine make_few ()
    make(100, "node")
end subroutine

public subroutine make_many ()
    node a
    long i
    for i = 1 to 100000
        a = create node
        a.other = create node
        a.other.other = a
    end for
end subroutine

public subroutine make_many_items ()
    node list[2]
    long i
    for i = 1 to 100000
        list[1] = create node
        list[2] = create node
        list[1].other = list[2]
        list[2].other = list[1]
    end for
end subroutine

public function string leave_guarded ()
    guarded a
    a = create guarded
    a.other = create guarded
    a.other.other = a
    return "left " + String(ended)
end function

public subroutine test_what_is_in_use_stays ()
    long i, wrong
    make(30000, "node")                     // => 288900
    for i = 1 to UpperBound(kept)
        if kept[i].other.name <> "ring " + String(100 * i) or kept[i].more <> kept[i].other then wrong++
    end for
    wrong                                   // => 0
end subroutine

public subroutine test_destructors_wait_until_the_script_has_ended ()
    make(15000, "guarded")                  // => 138900
    ended                                   // => 0
    GarbageCollect()
    ended                                   // => 14850
end subroutine
