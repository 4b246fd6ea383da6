// Expressions with texts and objects that leave nothing behind, for a test that counts blocks and the stack.
global type churn from nonvisualobject
    string text
    link first
end type

public function link linked (string name, link next)
    link made
    made = create link
    made.name = name
    made.next = next
    return made
end function

public function double weigh (ref string s, decimal{2} price)
    s += String(price)
    if Len(s) > 20 then s = Upper(Trim(Mid(s, 15)))
    return Sqrt(price) + Pos(s, "1")
end function

// Each round has some fifty expressions.
public function long run ()
    long i, total
    string s = "s", names[3]
    any held, other
    for i = 1 to 20000
        first = linked("a" + String(i), linked(s + text, null))
        names[Mod(i, 3) + 1] = first.name + first.next.name + linked(s, first).next.name
        text = Left(names[1] + names[2], 9)
        if i <= 200 then
            held = names
            other = names
            if held = other then total += 1
        end if
        total += weigh(s, i / 4) + weigh(text, 1) + linked(text, first).size()
        try
            if Lower(s + text) <> names[3] and IsValid(first) then throw linked(s + "!", first)
        catch (link thrown)
            total += Len(thrown.name + Space(2))
        finally
            first.next = null
        end try
    end for
    first = null
    return total
end function

public subroutine stop ()
    try
        throw linked("caught", null)
    finally
        halt
    end try
end subroutine

public subroutine stop_within ()
    try
        stop()
    catch (link thrown)
        text = "not here"
    end try
end subroutine

type link from nonvisualobject
    string name
    link next
end type

public function long size ()
    if IsValid(next) then return next.size() + 1
    return 1
end function
