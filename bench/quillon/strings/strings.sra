global type strings from application
end type

public function long run (long rounds)
    string words[] = {"alpha", "beta", "gamma", "delta", "epsilon", "zeta", "eta", "theta"}
    long total = 0, r, j, p, q
    for r = 1 to rounds
        string s = ""
        for j = 1 to 100
            s += words[Mod(r + j, 8) + 1] + ","
        end for
        p = Pos(s, "delta")
        while p > 0
            total += Mod(p, 10)
            q = Pos(s, ",", p)
            if Upper(Mid(s, p, q - p)) = "DELTA" then total++
            p = Pos(s, "delta", q)
        end while
        total += Mod(Len(s), 10)
    end for
    return total
end function

event open
    MessageBox("", run(50000))
end event
