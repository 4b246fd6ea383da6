// Arrays that grow item by item. Those that end leave their memory to the next ones, which begin as new.
global type appending from nonvisualobject
    double kept[]
end type

public function double total (double values[])
    double sum
    long i
    for i = 1 to UpperBound(values)
        sum += values[i]
    end for
    return sum
end function

public function double[] filled (long count)
    double list[]
    long i
    for i = 1 to count
        list[i] = i + 0.5
    end for
    return list
end function

public function double gaps (long count)
    double list[]
    list[count] = 1
    return total(list)
end function

public function decimal rounded (long count)
    decimal{2} list[], sum
    long i
    for i = 1 to count
        list[UpperBound(list) + 1] = i + 0.126
    end for
    for i = 1 to count
        sum += list[i]
    end for
    return sum
end function

public function decimal exact (long count)
    decimal{4} list[], sum
    long i
    for i = 1 to count
        list[i] = i + 0.126
    end for
    list[count + 3] = 1
    return total_of(list)
end function

public function decimal total_of (decimal{4} list[])
    decimal{4} sum
    long i
    for i = 1 to UpperBound(list)
        sum += list[i]
    end for
    return sum
end function

public function long counted (long count)
    long list[], i, sum
    for i = 1 to count
        list[i] = i
    end for
    list[count + 3] = 1
    for i = 1 to UpperBound(list)
        sum += list[i]
    end for
    return sum
end function

public function string with_nulls (long count)
    double list[], none
    long i, nulls
    SetNull(none)
    for i = 1 to count
        list[i] = i
        if Mod(i, 3) = 0 then list[i] = none
    end for
    for i = 1 to count
        if IsNull(list[i]) then nulls++
    end for
    return String(nulls) + " of " + String(UpperBound(list))
end function

public function string dates (long count)
    date days[]
    time times[]
    long i
    for i = 1 to count
        days[i] = RelativeDate(Date("2026-01-31"), i)
        times[i] = Time("10:00:00")
    end for
    days[count + 2] = days[1]
    times[count + 2] = times[1]
    return (String(days[count + 1], "yyyy-mm-dd") + String(days[count + 2], " mm-dd") +
        String(times[count + 1], " hh:mm") + String(times[count + 2], " hh:mm"))
end function

public subroutine add (ref double place)
    place += 1
end subroutine

public subroutine test_next_arrays ()
    long i
    for i = 1 to 200
        total(filled(100))      // => 5100
        gaps(60)                // => 1
        with_nulls(30)          // => 10 of 30
        rounded(20)             // => 212.60
        exact(20)               // => 213.5200
        counted(40)             // => 821
        dates(10)               // => 1900-01-01 02-01 00:00 10:00
        gaps(300)               // => 1
    end for
end subroutine

// The field grows while a copy of it is looked at.
public function double grown (double values[], long count)
    long i
    for i = 1 to count
        kept[UpperBound(kept) + 1] = 1000
    end for
    return total(values) + UpperBound(values)
end function

public subroutine test_same_array ()
    double none[], other[]
    long i, k
    for i = 1 to 60
        kept = none
        for k = 1 to 9
            kept[k] = k
        end for
        grown(kept, 20)             // => 54
        UpperBound(kept)            // => 29
        other = kept
        other[30] = 1
        add(other[31])
        other[31] + other[30] + UpperBound(kept)    // => 31
        kept = filled(3)
        kept[9] = 1
        total(kept)                 // => 8.5
    end for
end subroutine
