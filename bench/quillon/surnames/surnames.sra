global type surnames from application
end type

public subroutine quicksort (ref string names[], long low, long high)
    long left_place, right_place
    string middle, kept
    if low >= high then return
    middle = names[Int((low + high) / 2)]
    left_place = low
    right_place = high
    while left_place <= right_place
        while names[left_place] < middle
            left_place++
        end while
        while names[right_place] > middle
            right_place --
        end while
        if left_place <= right_place then
            kept = names[left_place]
            names[left_place] = names[right_place]
            names[right_place] = kept
            left_place++
            right_place --
        end if
    end while
    quicksort(names, low, right_place)
    quicksort(names, left_place, high)
end subroutine

event open
    string names[], syllables[] = {"ber", "gro", "lan", "mei", "sti", "vor", "wal", "zan", "ack", "hof"}
    long i, seed = 21, wrong = 0
    int turn
    for turn = 1 to 20
        for i = 1 to 6000
            seed = Mod(seed * 75 + 74, 65537)
            names[i] = syllables[Mod(seed, 10) + 1] + syllables[Mod(Int(seed / 10), 10) + 1] + syllables[Mod(Int(seed / 100), 10) + 1]
        end for
        quicksort(names, 1, UpperBound(names))
        for i = 2 to UpperBound(names)
            if names[i - 1] > names[i] then wrong++
        end for
    end for
    MessageBox("", names[1] + " " + names[3000] + " " + names[6000] + " " + String(wrong))
end event
