global type stats from application
end type

public function double mean (readonly double values[])
    double total = 0
    long i
    for i = 1 to UpperBound(values)
        total += values[i]
    end for
    return total / UpperBound(values)
end function

public function double deviation (readonly double values[])
    double centre, total = 0
    long i
    centre = mean(values)
    for i = 1 to UpperBound(values)
        total += (values[i] - centre) ^ 2
    end for
    return Sqrt(total / UpperBound(values))
end function

event open
    double values[], total = 0
    long i, r
    for i = 1 to 10000
        values[i] = Mod(i * 37, 1009) / 8.0
    end for
    for r = 1 to 1000
        values[r] += 1
        total += deviation(values)
    end for
    MessageBox("", String(Long(total)))
end event
