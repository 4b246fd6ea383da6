global type n_numbers from nonvisualobject
  long count = 3
  double rate
  decimal{2} price = 1.255
end type

public function long answer ()              // => long 42
    return 42
end function

public function string computed_steps ()    // => string 159,951,,111,
    long steps[] = {4, -4, 0, 10}, i, k
    string text
    for k = 1 to 4
        for i = Max(1, Min(9, 5 - steps[k])) to 5 + steps[k] step steps[k]
            text += String(i)
        end for
        text += ","
    end for
    return text
end function

// Null is neither true nor false.
public function long known_conditions ()    // => long 5
    boolean yes = true, unknown
    long found, a = 1
    unknown = null
    if yes and unknown then found += 1
    if unknown and yes then found += 2
    if yes and a = 1 and a < 2 then found += 5
    if a = 1 and (unknown or a = 2) then found += 8
    return found
end function

public function long sum ()                 // => long 55
    long i, total
    for i = 1 to 10
        total += i
    end for
    return total
end function

public function long down ()                // => long 25
    long i, total
    for i = 9 to 1 step -2
        total = total + i
    end for
    return total
end function

public function long nested ()              // => long 11
    long i, j, found
    for i = 1 to 5
        for j = 1 to 5
            if j > i then exit
            if i = 4 then continue
            found++
        end for
        if found >= 9 then exit
    end for
    return found - 0
end function

public function double half ()              // => double 3.5
    return 7 / 2
end function

public function long fields ()              // => long 8
    count += 5
    return this.count
end function

public function decimal{2} prices ()        // => decimal 2.52
    price = price * 2
    return price
end function

public function int narrow ()               // => integer 7
    int i = 5
    i += 2.5
    return i
end function

public function boolean logic ()            // => boolean true
    return not (1 > 2) and (3 <> 4 or false)
end function

public function long fib (long n)
    if n < 2 then return n
    return fib(n - 1) + fib(n - 2)
end function

public function long recursion ()           // => long 55
    return fib(10)
end function

public function long powers ()              // => long 1024
    return 2 ^ 10
end function

public function longlong wide ()            // => longlong 4294967296
    longlong big = 65536
    return big * 65536
end function

public function long choices ()             // => long 321
    long i, result
    for i = 1 to 9
        case i
            when 1, 2
                result += 100
            when 4 to 5
                result += 10
            when 9
                result += 101
        end case
    end for
    return result
end function

public function long loops ()               // => long 10
    long i = 100
    while i > 10
        i = i - 9
    end while
    return i
end function
