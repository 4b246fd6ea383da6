global type strains from nonvisualobject
    any grown
end type

type spot from structure
    string name = "spot"
    long list[]
end type

// Neither a copy nor what a read-only parameter borrows is measured again in each round.
public function boolean counts_quickly ()
    string texts[], copies[]
    texts[1] = Fill("ab", 8000000)
    copies = texts
    return is_counted_quickly(texts[1]) and is_counted_quickly(copies[1])
end function

private function boolean is_counted_quickly (readonly string text)
    long i, found, started = Cpu()
    for i = 1 to 4000
        if Mid(text, i, 1) = "a" then found++
        found += Pos(text, "b", i)
    end for
    return Cpu() - started < 1000
end function

// Each time the class leaves the memory, and its code is forgotten.
public subroutine collect_often ()
    long i
    for i = 1 to 10
        make_and_collect()
    end for
end subroutine

private subroutine make_and_collect ()
    passing one = create passing
    one.five()
    one = null
    GarbageCollect()
end subroutine

public function any make_one ()
    return create strains
end function

public function any make_named ()
    return create using "strains"
end function

public function string copy_structures ()
    spot spots[], copies[]
    spots[2].list[3] = 1
    copies = spots
    spots[1] = copies[2]
    return spots[1].name + String(UpperBound(spots[1].list)) + String(Len(Blob("ab")))
end function

public function string lend_arrays ()
    lender one = create lender
    return one.once()
end function

private function decimal[] eighths (long count)
    decimal made[]
    long i
    for i = 1 to count
        made[i] = i / 8.0
    end for
    return made
end function

// In a variable, a field and an item.
private function string texts_of (long count)
    any all = "", part = "part", others[]
    long i
    grown = ""
    others[2] = ""
    for i = 1 to count
        all += part
        grown = grown + part
        others[2] += part
    end for
    return String(Len(all) + Len(grown) + Len(others[2]))
end function

public function string grow_texts ()
    return texts_of(9)
end function

public function string grow_long_texts ()
    return texts_of(3000)
end function

// The last array may get the memory of one that could not grow.
public function string grow_arrays ()
    decimal many[], few[]
    string all
    long i
    many = eighths(12)
    few = eighths(3)
    few = many
    many = eighths(5)
    for i = 1 to UpperBound(many)
        all += String(many[i]) + " "
    end for
    return all + String(UpperBound(few))
end function
