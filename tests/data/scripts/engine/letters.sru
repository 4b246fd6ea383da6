// Texts of one letter and constants lie in one place each, whoever has them, and change for nobody else.
global type letters from nonvisualobject
    string state = "new"
end type

private function long kind_of (string text)
    case text
        when "a", "e", "i"
            return 1
        when "", "open"
            return 2
        when "Open", "a"
            return 3
        else
            return 4
    end case
end function

// Those that don't count for the order, such as a soft hyphen, don't count here either.
public subroutine test_branches ()
    string texts[] = {"a", "i", "", "open", "Open", "OPEN", "A", "opens"}
    string told
    long round, i
    texts[9] = "a" + Char(173)
    texts[10] = "op" + "en"
    texts[11] = "é"
    texts[12] = Fill("open", 100)
    texts[13] = Char(233)
    for round = 1 to 50
        told = ""
        for i = 1 to 13
            told += String(kind_of(texts[i]))
        end for
    end for
    told                                        // => "1122344412444"
end subroutine

private subroutine lengthen (ref string text)
    text += "!"
end subroutine

public subroutine test_changes ()
    string one, other, all, text = "Äa€zZ1"
    char letter
    long round, i
    for round = 1 to 50
        all = ""
        for i = 1 to Len(text)
            one = Mid(text, i, 1)
            other = one
            lengthen(one)
            letter = other
            if letter >= "a" and letter <= "z" then one += letter
            state = "open"
            state += Upper(other) + Lower(Mid(text, i, 1))
            all += one + other + Mid(state, 5) + String(Asc(letter)) + " "
            state = "new"
        end for
    end for
    all             // => "Ä!ÄÄÄä196 a!aaAa97 €!€€€8364 z!zzZz122 Z!ZZz90 1!11149 "
    Mid(text, 2, 1) + Mid(text, 9, 1) + "new" + state   // => "anewnew"
end subroutine

public subroutine test_numbers_in_texts ()
    long numbers[] = {0, 7, -10, 99999999, 100000000, -100000001, 2147483647, -2147483648}, none = null
    int least = -32768
    string all, one
    long round, i
    for round = 1 to 50
        all = "from " + String(least)
        for i = 1 to 8
            one = String(numbers[i])
            all += String(numbers[i])
            all = all + ";" + one + " "
        end for
    end for
    all     // => "from -327680;0 7;7 -10;-10 99999999;99999999 100000000;100000000 -100000001;-100000001 2147483647;2147483647 -2147483648;-2147483648 "
    IsNull("from " + String(none))      // => true
end subroutine

public subroutine test_letters_that_have_no_rank ()
    string text = "a~nb~tc~n", letter
    long i, round, lines, tabs, others
    for round = 1 to 50
        for i = 1 to Len(text)
            letter = Mid(text, i, 1)
            if letter = "~n" then lines++
            case letter
                when "~t"
                    tabs++
                when "~n"
                    lines++
                else
                    others++
            end case
        end for
    end for
    String(lines) + " " + String(tabs) + " " + String(others)      // => "200 50 150"
end subroutine

// The loop holds so many numbers that the text gets a register which steps must keep.
public subroutine test_empty_text_that_grows_in_a_register ()
    string text, more = "ab"
    long a = 1, b = 1, c = 1, d = 1, round, all
    for round = 1 to 100
        a = a + b - a
        b = b + c - b
        c = c + d - c
        d = d + a - d
        all += Len(text)
        text = ""
        text += more
    end for
    all     // => long 198
end subroutine

private function char letter_at (string text, long place)
    return Mid(text, place, 1)
end function

// What a script gives is a letter beside a text, whichever of them comes first.
public subroutine test_letters_that_scripts_give ()
    string text = "a+é" + Char(173)
    string told, plus = "+"
    string none = null
    long i, round
    for round = 1 to 50
        told = ""
        for i = 1 to 5
            if letter_at(text, i) = "+" then told += "p"
            if plus = letter_at(text, i) then told += "q"
            if letter_at(text, i) < "b" then told += "<"
            told = told + letter_at(text, i) + "|"
        end for
    end for
    told                                        // => "<a|pq<+|é|<­|<|"
    IsNull(letter_at(none, 1) = "a")            // => true
end subroutine

// Texts that part in a letter, at an end, and where something does not count.
public subroutine test_equal_texts ()
    string left[] = {"customer 1", "customer 12", "a", "", "aB", "a", "zé", "ze"}, right[]
    string told
    long i, k, round
    left[9] = "customer 1" + Char(173)
    left[10] = "a" + Char(7)
    left[11] = "e" + Char(769)
    left[12] = "é"
    right = left
    for round = 1 to 50
        told = ""
        for i = 1 to 12
            for k = 1 to 12
                if left[i] = right[k] and i <> k then told += String(i) + "=" + String(k) + " "
            end for
        end for
    end for
    told        // => "1=9 3=6 3=10 6=3 6=10 9=1 10=3 10=6 11=12 12=11 "
end subroutine

public subroutine test_cuts ()
    string texts[] = {"  a b ", "", "   ", "x", "a b"}
    string told, none = null
    long i, round
    texts[6] = "ab" + Char(-10179) + Char(-8704) + "c"
    for round = 1 to 50
        told = ""
        for i = 1 to 6
            told += "<" + LeftTrim(texts[i]) + "," + RightTrim(texts[i]) + "," + Reverse(texts[i]) + ">"
            told += String(LastPos(texts[i], " ")) + String(LastPos(texts[i], " ", 2)) + String(Sign(Len(texts[i]) - 3))
        end for
    end for
    Left(told, 65)      // => "<a b ,  a b, b a  >621<,,>00-1<,,   >320<x,x,x>00-1<a b,a b,b a>2"
    Right(told, 9) = "c" + Char(-10179) + Char(-8704) + "ba>001"    // => true
    IsNull(LeftTrim(none)) and IsNull(Reverse(none))                    // => true
    IsNull(LastPos(none, "a")) and IsNull(Match(none, "a"))             // => true
end subroutine

public subroutine test_patterns ()
    string codes[] = {"AB-12", "ab-12", "AB-", "", "xAB-1"}, told, pattern = "[0-9]$"
    long i, round
    for round = 1 to 50
        told = ""
        for i = 1 to 5
            if Match(codes[i], "^[A-Z]+-[0-9]+$") then told += "a"
            if Match(codes[i], pattern) then told += "b"
            if Match(codes[i], "") or Match(codes[i], "[") then told += "c"
            if Match(codes[i] + "!", "[a-z]?b?.!") then told += "d"
            told += "|"
        end for
    end for
    told                                        // => "abd|bd|d||bd|"
end subroutine

// A part that is only compared.
public subroutine test_compared_parts ()
    string lines[] = {"HD2026", "hd", "H", "", "DTé", "é12", "XHD"}, told, none = null, mark = "HD"
    long i, round
    lines[8] = "H" + Char(173) + "D"
    lines[9] = "e" + Char(769) + "12"
    for round = 1 to 50
        told = ""
        for i = 1 to 9
            if Left(lines[i], 2) = "HD" then told += "a"
            if mark = Mid(lines[i], 2) then told += "b"
            if Mid(lines[i], 1) <> "é12" then told += "c"
            if Left(lines[i], 3) = mark then told += "d"
            if Mid(lines[i], 1, i) = lines[i] and Left(lines[i], 1) = Left(mark, 1) then told += "e"
            told += "|"
        end for
    end for
    told                                        // => "ac|c|ce|c|c||bc|cde||"
    IsNull(Left(none, 2) = "HD")                // => true
    IsNull(Left(mark, 2) = none)                // => true
    String(Mid(mark, 2, 1)) + String(Left(mark, 1) = "H")   // => Dtrue
end subroutine
