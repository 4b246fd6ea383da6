global type leadtimes from application
end type

public function double[] merge_sorted (double a[], double b[])
    double merged[]
    long i = 1, k = 1, n = 0
    while i <= UpperBound(a) or k <= UpperBound(b)
        n++
        if k > UpperBound(b) then
            merged[n] = a[i]
            i++
        elseif i > UpperBound(a) then
            merged[n] = b[k]
            k++
        elseif a[i] <= b[k] then
            merged[n] = a[i]
            i++
        else
            merged[n] = b[k]
            k++
        end if
    end while
    return merged
end function

public function double[] sorted (double values[])
    double first[], second[]
    long i, half
    if UpperBound(values) < 2 then return values
    half = UpperBound(values) / 2
    for i = 1 to UpperBound(values)
        if i <= half then
            first[i] = values[i]
        else
            second[i - half] = values[i]
        end if
    end for
    return merge_sorted(sorted(first), sorted(second))
end function

event open
    double hours[], ordered[], sum = 0
    long week, i, seed = 77, classes[10], place
    for week = 1 to 160
        for i = 1 to 1500
            seed = Mod(seed * 171 + 11213, 53125)
            hours[i] = seed / 1000 + Mod(week, 4)
        end for
        ordered = sorted(hours)
        sum += ordered[750] + ordered[1425]
        for i = 1 to UpperBound(ordered)
            place = Min(10, Int(ordered[i] / 6) + 1)
            classes[place]++
        end for
    end for
    MessageBox("", "median and 95%: " + String(sum / 160, "0.0000"))
    for i = 1 to 10 step 3
        MessageBox("", String(i) + ": " + String(classes[i]))
    end for
end event
