// Chess ratings after many tournaments, with players in a binary tree by name.
global type tournament from application
    private player root
    private long count
end type

event open
    long i, a, b, games
    player first, second
    string names[]
    int out
    for i = 1 to 400
        names[i] = name_of(i)
        first = find(names[i])
        first.rating = 1200 + Mod(i * 37, 600)
    end for
    for i = 1 to 400000
        a = Mod(i * 7, 400) + 1
        b = Mod(i * 13 + 5, 400) + 1
        if a <> b then
            first = find(names[a])
            second = find(names[b])
            play(first, second, Mod(i, 3) / 2)
            games++
        end if
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(String(count) + " players, " + String(games) + " games~n", encodingutf8))
    print_strong(root, out)
end event

private function string name_of (long i)
    string result
    long k, n
    n = i * 7919
    for k = 1 to 5
        result += Char(97 + Mod(n, 26))
        n = Int(n / 7)
    end for
    return result + String(i)
end function

// The player of that name, new if nobody has it.
private function player find (string name)
    player p, fresh
    p = root
    while IsValid(p)
        if name = p.name then return p
        if name < p.name then
            if not IsValid(p.before) then
                fresh = make(name)
                p.before = fresh
                return fresh
            end if
            p = p.before
        else
            if not IsValid(p.after) then
                fresh = make(name)
                p.after = fresh
                return fresh
            end if
            p = p.after
        end if
    end while
    root = make(name)
    return root
end function

private function player make (string name)
    player p
    p = create player
    p.name = name
    count++
    return p
end function

private subroutine play (player first, player second, double points)
    double expected
    expected = 1 / (1 + 10e0 ^ ((second.rating - first.rating) / 400))
    first.rating += 20 * (points - expected)
    second.rating -= 20 * (points - expected)
    first.games++
    second.games++
end subroutine

private subroutine print_strong (player p, int out)
    if not IsValid(p) then return
    print_strong(p.before, out)
    if p.rating > 1625 then FileWriteEx(out, Blob(p.name + " " + String(p.rating, "0.0") + " " + String(p.games) + "~n", encodingutf8))
    print_strong(p.after, out)
end subroutine
