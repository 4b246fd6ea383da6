global type name_index from nonvisualobject
    constant int buckets = 1021
    privatewrite long count = 0
    private slot slots[]
    private long first[0 to 1020]
end type

private function int bucket_of (string name)
    long sum = 7, i
    for i = 1 to Len(name)
        sum = Mod(sum * 31 + Asc(Mid(name, i, 1)), 1000003)
    end for
    return Mod(sum, buckets)
end function

private function long find (string name, int bucket)
    long place = first[bucket]
    while place > 0
        if slots[place].name = name then return place
        place = slots[place].next_one
    end while
    return 0
end function

public subroutine add_to (string name, long amount)
    int bucket = bucket_of(name)
    long place = find(name, bucket)
    if place = 0 then
        count++
        place = count
        slots[place].name = name
        slots[place].next_one = first[bucket]
        first[bucket] = place
    end if
    slots[place].amount += amount
end subroutine

public function long value_of (string name)
    long place = find(name, bucket_of(name))
    if place = 0 then return 0
    return slots[place].amount
end function

public function string[] highest (int wanted)
    string result[]
    boolean taken[]
    int i
    long k
    taken[count] = false
    for i = 1 to wanted
        long best = 0
        for k = 1 to count
            if not taken[k] then
                if best = 0 then
                    best = k
                elseif slots[k].amount > slots[best].amount then
                    best = k
                end if
            end if
        end for
        taken[best] = true
        result[i] = slots[best].name
    end for
    return result
end function
