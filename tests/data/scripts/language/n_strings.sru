global type n_strings from nonvisualobject
  string faults
end type

private subroutine same (any got, any wanted)
    if isnull(got) and isnull(wanted) then return
    if got = wanted then return
    faults += string(got) + " is not " + string(wanted) + "; "
end subroutine

public function string parts ()             // => string ok
    string none = null
    long nowhere = null
    same(left("abc", 2), "ab")
    same(left("abc", 3), "abc")
    same(left("abc", -1), "")
    same(left(none, 1), none)
    same(left("abc", nowhere), none)
    same(right("abc", 2), "bc")
    same(right("abc", 10), "abc")
    same(right("abc", -1), "")
    same(mid("abc", 2), "bc")
    same(mid("abc", 0), "abc")
    same(mid("abc", -5), "abc")
    same(mid("abc", 4), "")
    same(mid("abc", 2147483647, 2147483647), "")
    same(mid("abc", 2, 0), "")
    same(mid("abc", 2, -1), "")
    same(mid("abcdef", 2, 3), "bcd")
    same(mid("abcdef", 2, nowhere), none)
    same(leftw("abc", 1) + midw("abc", 2, 1) + rightw("abc", 1), "abc")
    same(len(""), 0)
    same(len("abc"), 3)
    same(lenw(none), nowhere)
    same(len(blob("abc")), 6)
    same(lenw(blob("abc")), 6)
    return "ok" + faults
end function

public function string places ()            // => string ok
    string none = null
    long nowhere = null
    string words = "alpha,beta,gamma,delta,alpha,beta,gamma,delta"
    same(pos("abc", ""), 0)
    same(pos("", "a"), 0)
    same(pos("abc", "c", 4), 0)
    same(pos("abc", "c", 0), 0)
    same(pos("abc", "abcd"), 0)
    same(pos("abcabc", "b", 3), 5)
    same(pos("abc", "B"), 0)
    same(pos(none, "b"), nowhere)
    same(pos("abc", "b", nowhere), nowhere)
    same(pos(words, "delta"), 18)
    same(pos(words, "delta", 19), 41)
    same(pos(words, "delta", 42), 0)
    same(pos(words, ",", 24), 29)
    same(pos(words, "a,g"), 10)
    same(lastpos("abcabc", "bc"), 5)
    same(lastpos("abcabc", "bc", 5), 2)
    same(lastpos("abcabc", "bc", 99), 5)
    same(lastpos("abc", "a", 0), 0)
    same(lastpos("abc", ""), 0)
    same(lastpos(words, "alpha"), 24)
    same(lastpos(words, "alpha", 27), 1)
    same(lastpos(words, "l"), 43)
    same(posw("abc", "b") + lastposw("abcb", "b"), 6)
    return "ok" + faults
end function

public function string changes ()           // => string ok
    string none = null
    same(replace("abcdef", 3, 0, "XY"), "abXYcdef")
    same(replace("abc", 10, 2, "Z"), "abcZ")
    same(replace("abc", 0, 1, "Z"), "Zbc")
    same(replace("abc", 2, 99, ""), "a")
    same(replace("abc", 2, -1, "Z"), "aZbc")
    same(replace("abc", 2, 1, none), none)
    same(fill("abc", 7), "abcabca")
    same(fill("", 5), "")
    same(fill("x", -3), "")
    same(fill("x", 3), "xxx")
    same(fill("abc", 2), "ab")
    same(space(3), "   ")
    same(space(0), "")
    same(trim("  a b ~t "), "a b ~t")
    same(trim("  a b ~t ", true), "a b")
    same(trim("~t a ~n", false), "~t a ~n")
    same(lefttrim("  a  "), "a  ")
    same(righttrim("  a  "), "  a")
    same(trim("   "), "")
    same(trim(none), none)
    return "ok" + faults
end function

public function string letters ()           // => string ok
    string none = null
    same(upper("Straße in Ärmelkanal, été"), "STRAßE IN ÄRMELKANAL, ÉTÉ")
    same(lower("STRASSE IN ÄRMELKANAL, ÉTÉ @[`{"), "strasse in ärmelkanal, été @[`{")
    same(wordcap("hELLO  wORLD o'NEIL~tx"), "Hello  World O'neil~tx")
    same(wordcap(none), none)
    same(asc("A"), 65)
    same(asc(""), 0)
    same(asc("€"), 8364)
    same(string(char(65)), "A")
    same(string(char("ab")), "a")
    same(string(char(blob("€"))), "€")
    same(string(char(8364.2)), "€")
    return "ok" + faults
end function
