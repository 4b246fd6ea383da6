// Values of type any in structures, values whose end runs a script, and blobs and lists that grow.
type holder from structure
    any value
end type

type mark from nonvisualobject autoinstantiate
    long number
end type

shared long ended

on mark.destroy
    ended++
end on

global type heldvalues from nonvisualobject
    private long list[]
    private any found[]
    private blob data
    private any held
end type

private function mark made (long number)
    mark one
    one.number = number
    return one
end function

private subroutine put (ref long place, long value)
    place = value
end subroutine

public subroutine test_a_structure_in_an_any_is_replaced ()
    holder a, b
    long i
    for i = 1 to 3
        b.value = i
        a.value = b
        a = b
    end for
    a.value                                                         // => long 3
end subroutine

public subroutine test_values_of_type_any_are_compared ()
    any wanted[] = {"x", 5}
    long i, count = 0
    for i = 1 to 3000
        found[i] = Mod(i, 7)
    end for
    for i = 1 to UpperBound(found)
        if found[i] = wanted[2] then count++
    end for
    count                                                           // => 428
end subroutine

public subroutine test_every_copy_ends ()
    mark kept
    ended = 0
    kept = made(5)
    kept.number                                                     // => 5
    ended                                                           // => 2
end subroutine

public subroutine test_a_list_has_the_item_that_is_referred_to ()
    long none[]
    list = none
    put(list[2], UpperBound(list))
    list[2]                                                         // => 2
end subroutine

public subroutine test_a_blob_grows_alone ()
    blob all = Blob("a"), former
    long i
    for i = 1 to 3
        former = all
        all += Blob("b")
    end for
    String(former)                                                  // => abb
    all += all
    String(all)                                                     // => abbbabbb
end subroutine

private function blob read_and_emptied (string next)
    blob part = data
    data = Blob(next)
    return part
end function

public subroutine test_the_blob_of_a_field_grows_alone ()
    blob former
    long i
    heldvalues other
    other = create heldvalues
    data = Blob("a")
    for i = 1 to 3
        former = data
        data += Blob("b")
        other.data = other.data + data
    end for
    String(former) + " " + String(other.data)                       // => abb ababbabbb
    data += data
    data = data + read_and_emptied("c")
    String(data)                                                    // => abbbabbbabbbabbb
    data += read_and_emptied("d")
    String(data)                                                    // => dabbbabbbabbbabbb
end subroutine

private function any held_and_replaced (any next)
    any part = held
    held = next
    return part
end function

// Nobody knows before that both are texts.
public subroutine test_the_text_of_an_any_grows_alone ()
    any all = "a", part = "b", former, others[], count = 1, nothing, day = Date(2026, 1, 5)
    string none = null
    long i
    nothing = none
    others = {"x", "y"}
    held = "a"
    for i = 1 to 3
        former = all
        all += part
        all = all + part
        held += part
        held = held + part
        others[2] += part
        others[2] = others[2] + all
    end for
    former + " " + all + " " + held                                 // => string abbbb abbbbbb abbbbbb
    others[2]                                                       // => string ybabbbabbbbbabbbbbb
    all += all
    all = all + all
    Len(all)                                                        // => 28
    held = held + held_and_replaced("c")
    held                                                            // => string abbbbbbabbbbbb
    held += held_and_replaced("d")
    held                                                            // => string dabbbbbbabbbbbb
    count += part                                                   // fails 40
    count = count + part                                            // fails 40
    count                                                           // => integer 1
    part += count                                                   // fails 40
    part                                                            // => string b
    count = part + part
    count                                                           // => string bb
    count = others
    count = part + part
    count                                                           // => string bb
    part += nothing
    IsNull(part)                                                    // => true
    count = 32767
    former = 1
    count += former
    count                                                           // => long 32768
    former = 1.25
    count = count + former
    count                                                           // => decimal 32769.25
    day = day + former                                              // fails 40
end subroutine

public subroutine test_an_object_that_is_no_array_ends ()
    any value = made(1)
    string texts[]
    ended = 0
    texts = value   // fails 47
    value = 1
    ended           // => 1
end subroutine
