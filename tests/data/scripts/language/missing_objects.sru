// What the message of a null object reference calls the object that is missing.
type order from structure
    missing_objects buyer
end type

global type missing_objects from nonvisualobject
    missing_objects friend, friends[]
    long age
    string read
end type

shared missing_objects known

public function missing_objects found (long number)
    missing_objects nobody
    return nobody
end function

public function string variables ()         // => nobody, known, friend, given, inner
    return fails(1) + ", " + fails(2) + ", " + fails(3) + ", " + fails(4) + ", " + fails(5)
end function

public function string fields ()            // => first.friend, orders[2].buyer, orders[i].buyer
    return fails(6) + ", " + fails(7) + ", " + fails(8)
end function

public function string items ()             // => friends[i], first.friends[...].friend
    return fails(9) + ", " + fails(10)
end function

public function string results ()           // => found(), first.found(), first.friend
    return fails(11) + ", " + fails(12) + ", " + fails(13)
end function

public function string thrown ()            // => problem
    return fails(14)
end function

// List controls fire this event for items that are gone.
event itemfocuschanged ()
    missing_objects nobody
    try
        read += String(IsNull(nobody.age)) + " " + String(IsNull(nobody.variables()))
        nobody.fail(1, this)
    finally
        read += " to the end"
    end try
end event

public function string gone_items ()        // => true true to the end
    this.event itemfocuschanged()
    return read
end function

private function string fails (long which)
    try
        fail(which, friend)
    catch (nullobjecterror e)
        string start = "Null object reference: "
        if Left(e.text, Len(start)) <> start then return e.text
        return Mid(e.text, Len(start) + 1, Pos(e.text, " at line ") - Len(start) - 1)
    end try
    return "nothing"
end function

private subroutine fail (long which, missing_objects given)
    missing_objects nobody, first
    order orders[2]
    runtimeerror problem
    long a, i = 2
    first = create missing_objects
    friends[2] = nobody
    first.friends[2] = create missing_objects
    case which
    when 1
        a = first.age + nobody.age
    when 2
        known.age = 1
    when 3
        a = first.age + friend.age * 2
    when 4
        given.age += 1
    when 5
        if a = 0 then
            missing_objects inner
            a = inner.age
        end if
    when 6
        a = Len(String(first.age)) + first.friend.age + first.friends[2].age
    when 7
        a = orders[2].buyer.age
    when 8
        orders[i].buyer.age = 5
    when 9
        a = friends[i].age
    when 10
        a = first.friends[i + 0 * a].friend.age
    when 11
        a = found(3).age
    when 12
        a = first.found(i).friend.age
    when 13
        first.friend.found(first.age)
    when 14
        throw problem
    end case
end subroutine
