global type n_values from nonvisualobject
  decimal{2} price = 10.5
  date day = Date("2026-12-24")
  time noon = Time("12:00:00")
  string words[3] = {"a", "b"}
  privatewrite long hidden = 4
end type
global type s_point from structure
  long x, y
end type
public function decimal a ()            // => decimal 31.50
    return price * 3
end function
public function decimal b ()            // => decimal 0.3
    return 0.1 + 0.2
end function
public function date c ()               // => date 2026-12-24
    return day
end function
public function boolean d ()            // => boolean true
    return day < Date("2026-12-25") and noon = Time("12:00:00")
end function
public function string e ()             // => string abc
    words[3] = "c"
    return words[1] + words[2] + words[3]
end function
public function datetime f ()             // => datetime 2026-01-02 03:04:05
    datetime t = DateTime(Date("2026-01-02"), Time("03:04:05"))
    return t
end function
public function long g ()             // => long 5
    s_point p
    p.x = 5
    p = moved(p, 10)
    if p.x = 15 then return 5
    return p.x
end function
public function s_point moved (s_point p, long by)
    p.x += by
    return p
end function
public function double h ()             // => double 3
    return sqrt(9)
end function
public function long i ()             // => long 12
    long a = 17, b = 5
    return mod(a, b) + max(3, 10)
end function
public function string j ()             // => string AB
    string s = "ab"
    return upper(s)
end function
public function long k ()             // => long 24
    long a[] = {4, 3, 2, 1}
    return product(a)
end function
public function long product (long values[])
    long i, result = 1
    for i = 1 to upperbound(values)
        result *= values[i]
    end for
    return result
end function
public function long l ()             // => long 4
    long a[]
    grow(a)
    return upperbound(a) + a[4] * 0
end function
public subroutine grow (ref long values[])
    values[4] = 3
end subroutine
public function long m ()             // => long 6
    long a[3] = {1, 2, 3}
    return product(a)
end function
public function string n ()             // => string readonly
    return seen("read" + "only")
end function
public function string seen (readonly string s)
    return s
end function
public function string o ()             // => string xyz
    any a[]
    a[1] = "xyz"
    a[2] = 5
    string s
    s = a[1]
    return s
end function
public function long p ()             // => long 3
    long i = 3, n
    do_nothing()
    for i = 1 to i
        n++
    end for
    return n
end function
public subroutine do_nothing ()
end subroutine
public function long q ()             // => long 10
    long r = 1
    if r = 1 then
        long inner = 9
        r += inner
    end if
    if r = 10 then
        string inner = "x"
        if inner = "x" then return r
    end if
    return 0
end function
public function longlong r ()             // => longlong 3000000000
    longlong a = 3000000000
    ulong b = 3000000000
    if a = b then return b
    return 0
end function
public function byte s ()             // => byte 44
    byte b = 200
    b += 100
    return b
end function
public function real t ()             // => real 0.5
    real x = 0.25
    x *= 2
    return x
end function
public function char u ()             // => character y
    char c[] = "xyz"
    return c[2]
end function
public function boolean v ()             // => null boolean
    boolean b
    b = null
    return b
end function
