// The same two texts may be compared several times in a row, and each comparison counts.
global type orders from nonvisualobject
    string name
    orders before, after
    string names[]
end type

private function string order_of (string a, string b)
    if a = b then return "="
    if a < b then return "<"
    if a > b then return ">"
    return "?"
end function

private function string choice_of (string a, string b)
    if a < b then
        return "<"
    elseif a > b then
        return ">"
    else
        return "="
    end if
end function

// Letters that differ in case alone, and those that don't count, take a closer look; beside null nothing holds.
public subroutine test_relations ()
    string texts[] = {"", "a", "A", "ab", "abcdefgh1", "abcdefgh2", "é", "zz"}, told, chosen
    long round, i, k
    texts[9] = "a" + Char(173)
    texts[10] = null
    for round = 1 to 50
        told = ""
        chosen = ""
        for i = 1 to 10
            for k = 1 to 10
                told += order_of(texts[i], texts[k])
                chosen += choice_of(texts[i], texts[k])
            end for
        end for
    end for
    Left(told, 50)                              // => "=<<<<<<<<?>=<<<<<<=?>>=<<<<<>?>>>=<<<<>?>>>>=<<<>?"
    Right(told, 50)                             // => ">>>>>=<<>?>>>>>>=<>?>>>>>>>=>?>=<<<<<<=???????????"
    Left(chosen, 50)                            // => "=<<<<<<<<=>=<<<<<<==>>=<<<<<>=>>>=<<<<>=>>>>=<<<>="
    Right(chosen, 50)                           // => ">>>>>=<<>=>>>>>>=<>=>>>>>>>=>=>=<<<<<<============"
end subroutine

private function orders find (string sought)
    orders p
    p = this
    while IsValid(p)
        if sought = p.name then return p
        if sought < p.name then
            if not IsValid(p.before) then
                p.before = create orders
                p.before.name = sought
            end if
            p = p.before
        else
            if not IsValid(p.after) then
                p.after = create orders
                p.after.name = sought
            end if
            p = p.after
        end if
    end while
    return p
end function

private function string all_names ()
    string told
    if IsValid(before) then told = before.all_names()
    told += name
    if IsValid(after) then told += after.all_names()
    return told
end function

public subroutine test_tree ()
    long i
    name = "m"
    for i = 1 to 200
        find(Char(97 + Mod(i * 7, 26)))
    end for
    all_names()                                 // => "abcdefghijklmnopqrstuvwxyz"
end subroutine

// What the first branch changes, the second comparison sees.
public subroutine test_changes ()
    long i, same, less, greater
    names[2] = "b"
    for i = 1 to 100
        names[1] = Char(97 + Mod(i, 3))
        if names[1] = names[2] then
            same++
            names[1] = "a"
        end if
        if names[1] < names[2] then
            less++
        else
            greater++
        end if
    end for
    String(same) + " " + String(less) + " " + String(greater)   // => "34 67 33"
end subroutine
