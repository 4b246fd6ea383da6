// Arrays of objects are copied, sorted and given up without disturbing the objects, until one of them ends.
type member from nonvisualobject
    long number, marks[]
    string names[]
    member others[]
    objectarrays club
end type

event destructor
    if IsValid(club) then club.left += String(number)
end event

type plain_member from nonvisualobject
    long number
end type

global type objectarrays from nonvisualobject
    string left
    member members[]
end type

public function member made (long number)
    member it
    it = create member
    it.number = number
    it.club = this
    return it
end function

public function string shown (member given[])
    long i
    string text
    for i = 1 to UpperBound(given)
        if IsValid(given[i]) then text += String(given[i].number) else text += "-"
    end for
    return text
end function

public function member[] sorted (member list[], int first, int last)
    member lower[], upper[], result[]
    int i = 1, k = 1, count = 0, middle
    if first = last then
        result[1] = list[first]
        return result
    end if
    middle = Int((first + last) / 2)
    lower = sorted(list, first, middle)
    upper = sorted(list, middle + 1, last)
    while i <= UpperBound(lower) or k <= UpperBound(upper)
        count++
        if k > UpperBound(upper) then
            result[count] = lower[i]
            i++
        elseif i > UpperBound(lower) then
            result[count] = upper[k]
            k++
        elseif upper[k].number < lower[i].number then
            result[count] = upper[k]
            k++
        else
            result[count] = lower[i]
            i++
        end if
    end while
    return result
end function

public function long short_lived (long count)
    plain_member fresh[], others[]
    member last[]
    long i
    for i = 1 to count
        fresh[i] = create plain_member
        fresh[i].number = i
    end for
    others = fresh
    others[1] = others[2]
    last[1] = made(count)
    return others[1].number + fresh[1].number
end function

public function long change_members (long answer)
    member none[]
    members = none
    return answer
end function

public subroutine test_sorted ()
    long i
    for i = 1 to 9
        members[i] = made(Mod(i * 4, 9))
    end for
    for i = 1 to 3
        members = sorted(members, 1, 9)
        shown(members)                      // => 012345678
        members[1].number += 9
        members = sorted(members, 1, 9)
        members[9].number -= 9
        shown(members)                      // => 123456780
    end for
    left                                    // => ""
end subroutine

// Each time two hold nine objects, and no place is left behind.
public subroutine test_copied ()
    member some[], none[], one
    long i
    for i = 1 to 20
        some = members
        one = some[3]
        some[3] = some[4]
        some[4] = one
        some[11] = one
        shown(some)                         // => 124356780-3
        some = members
        shown(some)                         // => 123456780
        some = none
    end for
    destroy members[2]
    shown(members)                          // => 1-3456780
    left                                    // => 2
    change_members(1)                       // => 1
    left                                    // => 21456780
end subroutine

public subroutine test_ending_with_the_routine ()
    left = ""
    short_lived(3)                          // => 3
    short_lived(4)                          // => 3
    left                                    // => 34
end subroutine

// The array that is assigned ends with the object that only the target holds.
public subroutine test_from_within ()
    long i
    for i = 1 to 3
        left = ""
        members[1] = made(1)
        members[2] = members[1]
        members[1].others[1] = made(5)
        members[1].others[2] = made(6)
        members = members[1].others
        shown(members)                      // => 56
        left                                // => 1
        change_members(1)
        left                                // => 156
    end for
end subroutine

public subroutine test_items_of_objects_in_arrays ()
    long i, none
    SetNull(none)
    for i = 1 to 4
        members[2] = made(7)
        members[2].marks[3] = i
        members[2].marks[3] += 4
        members[2].marks[3]++
        members[2].marks[1] = change_members(members[2].marks[3])
        shown(members)                      // => ""
        members[2] = made(8)
        members[2].names[2] = "a text " + String(i)
        members[2].names[2] += "!"
        members[2].names[1] = shown(members)
        members[2].names[1] + members[2].names[2] = "-8a text " + String(i) + "!"   // => boolean true
        members[2].others[2] = members[2]
        members[2].others[1] = made(9)
        shown(members[2].others)            // => 98
        members[1].marks[1] = 5             // fails 2
        members[2].marks[none] = 5          // fails 8
        destroy members[2]                  // which holds itself: a collection might end it in another test
    end for
end subroutine

// The last use of an array of its own gives the routine's array away.
public function string without_first (long again)
    member first, rest[]
    long i
    first = members[1]
    for i = 2 to UpperBound(members)
        rest[i - 1] = members[i]
    end for
    members = rest
    if again > 0 then return without_first(again - 1)
    return shown(members)
end function

// Till the end of the routine the array that has been assigned holds its objects, too.
public function string held_meanwhile (long number)
    member some[], none[]
    members = none
    some[1] = made(number)
    left = ""
    members = some
    members = none
    return left
end function

public subroutine test_end_with_the_array_that_was_assigned ()
    long i
    for i = 1 to 3
        held_meanwhile(i)                   // => ""
        left = String(i)                    // => true
    end for
end subroutine

public function string used_again (long rounds)
    member some[], none[]
    long i
    for i = 1 to rounds
        some[UpperBound(some) + 1] = made(i)
        members = some
        members[1] = made(0)
    end for
    members = some
    some = none
    members = members
    return shown(members) + String(UpperBound(some))
end function

public function string caught ()
    member some[], none
    some[1] = made(5)
    try
        none.others = some
    catch (runtimeerror e)
        return shown(some)
    end try
    return ""
end function

public subroutine test_given_away ()
    long i
    for i = 1 to 4
        used_again(3)                       // => 1230
        without_first(0)                    // => 23
        used_again(4)                       // => 12340
        without_first(1)                    // => 34
        caught()                            // => 5
    end for
end subroutine
