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
    e / (d + e)                                 // => null double
    e / (n + five)                              // => null double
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

// Amounts are rounded as the full quotients say, exactly half way between two results and right beside that.
public subroutine test_halves ()
    decimal{4} divisors[] = {3, 7, 8, 12, 365, 1.19, 0.07, 99.99, 1234.5678}, factors[] = {1, 1.5, 0.3, 12, 0.0375, 250}
    decimal{4} a, b, f
    decimal{2} rounded, at_once
    decimal quotient, further
    long i, k, n, wrong
    for i = 1 to UpperBound(divisors)
        b = divisors[i]
        for k = 1 to UpperBound(factors)
            f = factors[k]
            for n = -300 to 300
                a = (Int(n / 5) * 0.01 + 0.005) * b / f + (Mod(Abs(n), 5) - 2) * 0.0001
                quotient = a / b
                further = quotient * f
                rounded = further
                at_once = a / b * f
                if at_once <> rounded then wrong++
                sum = 1.25
                sum -= a / b * f
                rounded = 1.25 - further
                if sum <> rounded then wrong++
                rounded = further / 12
                at_once = a / b * f / 12
                if at_once <> rounded then wrong++
                further = f / b
                rounded = quotient + further
                at_once = a / b + f / b
                if at_once <> rounded then wrong++
                rounded = Max(quotient, 0.125)
                at_once = Max(a / b, 0.125)
                if at_once <> rounded then wrong++
            end for
        end for
    end for
    wrong                                       // => 0
end subroutine

// The same where most of the amount goes away before.
public subroutine test_halves_of_differences ()
    decimal{4} divisors[] = {1.19, 1.07, 1.5, 1.025, 1.01, 1.001, 0.93, 3}, a, b
    decimal{2} rounded, at_once
    decimal quotient, further
    long i, n, wrong
    for i = 1 to UpperBound(divisors)
        b = divisors[i]
        for n = -2000 to 2000
            a = (Int(n / 5) * 0.01 + 0.005) * b / (b - 1) + (Mod(Abs(n), 5) - 2) * 0.0001
            quotient = a / b
            further = a - quotient
            sum = 1.25
            sum += a - a / b
            rounded = 1.25 + further
            if sum <> rounded then wrong++
            rounded = further * 1.5
            at_once = (a - a / b) * 1.5
            if at_once <> rounded then wrong++
            further = quotient - 7.77
            rounded = 1.25 - further
            at_once = 1.25 - (a / b - 7.77)
            if at_once <> rounded then wrong++
        end for
    end for
    wrong                                       // => 0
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
