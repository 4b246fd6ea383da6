global type quicksort from application
end type

public subroutine sort (ref long items[], long first, long last)
    long i, j, pivot, held
    i = first
    j = last
    pivot = items[Int((first + last) / 2)]
    while i <= j
        while items[i] < pivot
            i++
        end while
        while items[j] > pivot
            j --
        end while
        if i <= j then
            held = items[i]
            items[i] = items[j]
            items[j] = held
            i++
            j --
        end if
    end while
    if first < j then sort(items, first, j)
    if i < last then sort(items, i, last)
end subroutine

event open
    long items[], i, r, total = 0, seed = 42
    for r = 1 to 10
        for i = 1 to 50000
            seed = Mod(seed * 1103 + 12345, 65536)
            items[i] = seed
        end for
        sort(items, 1, 50000)
        total += items[25000]
    end for
    MessageBox("", String(total))
end event
