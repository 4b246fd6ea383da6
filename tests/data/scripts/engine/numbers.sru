// Steps that compute in another way than the handlers do.
global type numbers from nonvisualobject
    decimal{2} sum, sums[]
end type

public subroutine test_remainders_by_constants ()
    long i, x, seven = 7, large = 2147483647, one = 1, wrong
    long values[] = {0, 1, -1, 6, 7, -7, -8, 2147483647, -2147483647, -2147483648, 65536, 1234567891}
    for i = 1 to UpperBound(values)
        x = values[i]
        if Mod(x, 7) <> Mod(x, seven) or Mod(x, 2147483647) <> Mod(x, large) or Mod(x, 1) <> Mod(x, one) then wrong++
    end for
    wrong                                       // => 0
    Mod(x, 0)                                   // => error 1
end subroutine

public subroutine test_null ()
    long n, five = 5
    double d, e = 2
    decimal m
    boolean unknown, yes = true, no
    n = null
    d = null
    m = null
    unknown = null
    IsNull(Max(n, five)) and IsNull(-d) and IsNull(Sqrt(d)) and IsNull(m * 2) and IsNull(Mod(five, n))  // => true
    e / (d + e)                                 // => error 1
    e / (n + five)                              // => error 1
    IsNull(d / e) and IsNull(m / 0)             // => true
    unknown or yes                              // => true
    unknown or no                               // => false
    IsNull(unknown or unknown) and IsNull(not unknown) and IsNull(unknown and no)  // => true
    five = 0
    if not unknown then five++
    if not (m > 0) then five++
    five                                        // => 0
    m = n
    IsNull(m)                                   // => true
    m = 2
    m                                           // => 2
end subroutine

// What the quotient is added to is not there yet, or is null.
public subroutine test_waiting_quotients ()
    decimal{2} a = 1, b = 3, own[]
    own[2] += a / b
    own[2]                                      // => 0.33
    sums[3] -= Min(a / b, 0.125)
    sums[3]                                     // => -0.13
    sum = null
    sum += Max(a / b, b)
    IsNull(sum)                                 // => true
end subroutine

public subroutine test_errors ()
    double minus = -1
    decimal huge = 99999999999999999999999999999999.5, zero
    Sqrt(minus)                                 // => error 5
    huge * huge                                 // => error 25
    huge / zero                                 // => error 1
    huge *= huge                                // fails 25
    huge                                        // => 99999999999999999999999999999999.5
end subroutine

public subroutine test_texts ()
    string s = "  One;two ", nothing, empty
    long n
    nothing = null
    n = null
    Pos(s, "two") * 100 + Pos(s, ";", 7) * 10 + Pos(s, " ", 0)  // => 700
    Upper(Left(Trim(s), 3)) + Lower(Right(s, 99)) + Mid(s, 7) + Mid(s, -5, 3) + "|"  // => ONE  one;two two   O|
    IsNull(Pos(nothing, s)) and IsNull(Mid(s, n)) and IsNull(Upper(nothing)) and IsNull(Left(s + s, n))  // => true
    s = s + nothing + s
    IsNull(s)                                   // => true
    s = "ab"
    s = empty + s + s + empty + "c" + s + s + s + s + s + s
    s                                           // => ababcabababababab
    s = Mid(s, 4, 2)
    s += s + s
    s                                           // => bcbcbc
end subroutine
