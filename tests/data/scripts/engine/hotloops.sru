// Loops that have become machine code meet what they leave to steps, and go on.
global type hotloops from nonvisualobject
    long items[]
end type

public subroutine test_longs ()
    long edges[] = {0, 1, -1, 2, 7, -7, 64, -65, 2147483647, -2147483647, -2147483648}
    long i, j, x, y, sum
    for i = 1 to UpperBound(edges)
        for j = 1 to UpperBound(edges)
            x = edges[i]
            y = edges[j]
            sum = sum * 31 + (x + y) - (x * y)
            if y <> 0 then sum = sum * 31 + Mod(x, y)
            sum = sum * 31 + Mod(x, 8) + Mod(x, 10) + Int(x / 10) - Int(y / 4)
            sum = sum * 31 + Max(x, y) - Min(x, 3) + Abs(y)
            if x < y then sum += 1
            if x <= y then sum += 2
            if x = y then sum += 4
            if x >= 7 then sum += 8
            if x > -65 then sum += 16
        end for
    end for
    sum                                         // => -321827011
end subroutine

// An infinite number less itself is no number, and in no relation to any.
public subroutine test_doubles ()
    double edges[] = {0, 1, -1, 0.1, -2.5, 1e300, -1e300, 1e-300}
    double large = 1e300, x, y, infinite
    long i, j, sum
    infinite = large * large
    edges[9] = infinite
    edges[10] = infinite - infinite
    for i = 1 to 10
        for j = 1 to 10
            x = edges[i]
            y = edges[j]
            sum = sum * 3
            if x < y then sum += 1
            if x <= y then sum += 2
            if x = y then sum += 4
            if x <> y then sum += 8
            if x >= y then sum += 16
            if x > y then sum += 32
            if x < 1 and y > 0.1 or not (x = 1) then sum += 64
            if x * y + x - y > 0 then sum += 128
        end for
    end for
    sum                                         // => 888169970
end subroutine

public subroutine test_remainders_of_doubles ()
    double edges[] = {0, 1, -1, 0.5, 7, -7, 64.25, 2147483647, 2147483648, 1e300, 10}
    double x, y, sum
    long i, j
    for i = 1 to UpperBound(edges)
        for j = 1 to UpperBound(edges)
            x = edges[i]
            y = edges[j]
            if y <> 0 then sum = sum * 3 + Mod(x, y)
            sum = Mod(sum + Mod(x, 7) * 5 + Mod(x, 16), 1000003)
        end for
    end for
    sum                                         // => 667730
end subroutine

private function decimal{2} share (decimal{2} amount, decimal rate)
    return amount * rate
end function

public subroutine test_decimals ()
    decimal edges[] = {0, 1, -1, 2.50, -0.07, 19.99, 0.005, 123456.789, 92233720368547758.07, -1e15}
    decimal{2} x, y, sum
    decimal exact
    long i, j, met
    for i = 1 to UpperBound(edges)
        for j = 1 to UpperBound(edges)
            x = edges[i]
            y = edges[j]
            exact = Mod(exact, 1000000) + edges[i] * 0.5 - edges[j] * i + x
            sum = Mod(sum, 100000) + x * 0.19 + x / 3 + y / 100 - y * 3 + i
            sum += share(Mod(x, 1000), edges[j] / 1000000)
            sum = sum + Round(x / 7, 2) - Truncate(y * 0.125, 2)
            if x < y then met += 1
            if x >= y then met += 2
            if x = y then met += 4
            if edges[i] > 0 and edges[j] <= 2.5 or edges[i] < 0 then met += 8
        end for
    end for
    exact                                       // => 8499999999150508.7000
    sum                                         // => 2448809523804847.43
    met                                         // => 771
end subroutine

// More than small decimals have, though the digits still fit a machine word.
public subroutine test_many_places ()
    decimal{16} some
    decimal{18} more = 0.05
    decimal{20} most
    long i
    for i = 1 to 8
        some += 0.01
        more += 1
        most += 0.01
        most -= 0.005
    end for
    some                                        // => 0.0800000000000000
    more                                        // => 8.050000000000000000
    most                                        // => 0.04000000000000000000
end subroutine

public subroutine test_foreign_letters ()
    string words[] = {"é", "e", "", "éa", "É"}
    long i, met
    for i = 1 to 50
        if words[Mod(i, 5) + 1] = "é" then met++
    end for
    met                                         // => 10
end subroutine

public subroutine test_errors_on_the_way ()
    double x = 1, by = 3
    long i, n = 12, sum
    for i = 1 to 20
        try
            if i = 15 then by = 0
            x = x / by + i
            n -= 1
            sum += Mod(100, n)
            if i = 17 then by = 2
        catch (runtimeerror e)
            sum += 1000 * e.number
        end try
    end for
    sum                                         // => 7013
    x                                           // => 20.2500003658815
end subroutine

public subroutine test_nulls_on_the_way ()
    long numbers[20], i, sum, found
    double reals[20], total
    boolean is_known[20]
    for i = 1 to 20
        numbers[i] = i
        reals[i] = i / 2
        is_known[i] = true
    end for
    numbers[13] = null
    reals[17] = null
    is_known[5] = null
    for i = 1 to 20
        if is_known[i] then found++
        if IsNull(numbers[i]) or IsNull(reals[i]) then continue
        sum += numbers[i]
        total += reals[i] * 2
    end for
    sum                                         // => 180
    total                                       // => 180
    found                                       // => 19
end subroutine

public subroutine test_items ()
    long i, sum, missing
    for i = 1 to 50
        items[i] = i * i
    end for
    for i = 45 to 55
        try
            sum += items[i]
        catch (runtimeerror e)
            missing++
        end try
    end for
    UpperBound(items)                           // => 50
    sum                                         // => 13555
    missing                                     // => 5
end subroutine

// A call and a field are found for one class at first.
public subroutine test_other_classes ()
    shape shapes[], each
    long i, sum
    double weight
    for i = 1 to 40
        if i < 20 or Mod(i, 3) = 0 then each = create shape else each = create square
        each.side = i
        shapes[i] = each
    end for
    for i = 1 to 40
        each = shapes[i]
        sum += each.area()
        each.weight = each.weight + each.side
        weight += each.weight
    end for
    sum                                         // => 13518
    weight                                      // => 840
end subroutine

private subroutine add_up (ref long sum, readonly long by, long rounds)
    long i
    for i = 1 to rounds
        sum = sum + by + i
    end for
end subroutine

// Both are the same variable.
private subroutine raise (ref long a, ref long b)
    long i
    for i = 1 to 20
        a = a + 1
        b = a + b
    end for
end subroutine

public subroutine test_references ()
    long n = 1, i
    add_up(n, 2, 30)
    n                                           // => 526
    n = 1
    for i = 1 to 10
        raise(n, n)
        n = Mod(n, 1000)
    end for
    n                                           // => 126
end subroutine

type shape from nonvisualobject
    long side = 1
    double weight = 0.5
end type

public function long area ()
    return side
end function

type square from shape
end type

public function long area ()
    return side * side
end function
