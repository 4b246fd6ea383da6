global type binary from application
end type

public function long find (readonly string keys[], string sought)
    long low = 1, high, middle
    high = UpperBound(keys)
    while low <= high
        middle = Int((low + high) / 2)
        if keys[middle] = sought then return middle
        if keys[middle] < sought then low = middle + 1 else high = middle - 1
    end while
    return 0
end function

event open
    string keys[]
    long i, total = 0
    for i = 1 to 1000
        keys[i] = "k" + String(100000 + i)
    end for
    for i = 1 to 200000
        total += find(keys, "k" + String(100000 + Mod(i, 1200)))
    end for
    MessageBox("", String(total))
end event
