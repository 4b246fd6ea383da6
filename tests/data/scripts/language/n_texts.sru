global type n_texts from nonvisualobject
  string names[]
  long counts[] = {4, 5}
  string title = "begin"
  s_pair pairs[]
  constant long limit = 7
  n_texts next_one
end type

global type s_pair from structure
  string key
  long value = 5
end type

global type color from enumeration
  red
  green = 5, blue
end type

public function string joined ()            // => string abc
    string s = "a"
    s += "b"
    s = s + 'c'
    return s
end function

public function string loop ()              // => string xxxxx
    string s
    long i
    for i = 1 to 5
        s = s + "x"
    end for
    return s
end function

public function string field ()             // => string begin!
    title = title + "!"
    return title
end function

public function boolean compared ()         // => boolean true
    string a = "abc"
    return a < "abd" and a + "x" = "abcx" and a <> "b"
end function

public function string items ()             // => string 1three3
    names[3] = "three"
    names[1] = "1"
    return names[1] + names[3] + text_of(upperbound(names))
end function

public function string text_of (long n)
    if n = 3 then return "3"
    return "?"
end function

public function long locals ()              // => long 6
    long a[] = {1, 2, 3}, sum, i
    for i = 1 to upperbound(a)
        sum += a[i]
    end for
    return sum
end function

public function long bounded ()             // => long 33
    long a[0 to 2, 5], i, j
    for i = 0 to 2
        for j = 1 to 5
            a[i, j] = i * 10 + j
        end for
    end for
    return a[2, 5] + a[0, 3] + a[0, 5]
end function

public function long structures ()          // => long 16
    s_pair a, b
    a.value = 1
    b = a
    b.value += 10
    a.key = "x"
    pairs[2] = b
    pairs[2].value += 4
    return pairs[2].value + a.value
end function

public function long by_reference ()        // => long 12
    long n = 5
    string s
    change(n, s)
    if s <> "changed" then return -1
    change(counts[2], s)
    return n + counts[2]
end function

public subroutine change (ref long n, ref string s)
    n += 1
    s = "changed"
end subroutine

public function color colors ()             // => item 2
    color c = green
    if c = red then return red
    if c <> green then return red
    return blue
end function

public function long constants ()           // => long 14
    constant long two = 2
    return limit * two
end function

public function long objects ()             // => long 2
    n_texts other
    other = create n_texts
    other.names[2] = "x"
    next_one = other
    if isvalid(next_one) then return upperbound(next_one.names)
    return 0
end function

public function string any_values ()        // => string yes
    any a = 5, b
    b = a + 1
    if b = 6 then
        a = "yes"
        string s = a
        return s
    end if
    return "no"
end function

public function string letters ()           // => string B
    char c = "b"
    return upper(c)
end function

public function long nulls ()               // => long 3
    long n = null, count
    if isnull(n) then count++
    if not (n > 1) then count += 10
    n = 5
    if not isnull(n) then count += 2
    return count
end function
