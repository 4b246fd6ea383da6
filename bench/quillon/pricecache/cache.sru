// Values by their keys: a table of chains.
global type cache from nonvisualobject
    private long first[0 to 1023]
    private string keys[]
    private decimal{2} amounts[]
    private long following[]
    private long count
end type

private function long place (readonly string key)
    long hash = 0, i
    for i = 1 to Len(key)
        hash = Mod(hash * 31 + Asc(Mid(key, i, 1)), 1024)
    end for
    return hash
end function

public function boolean find (readonly string key, ref decimal{2} amount)
    long i
    i = first[place(key)]
    while i > 0
        if keys[i] = key then
            amount = amounts[i]
            return true
        end if
        i = following[i]
    end while
    return false
end function

public subroutine keep (readonly string key, decimal{2} amount)
    long p
    p = place(key)
    count++
    keys[count] = key
    amounts[count] = amount
    following[count] = first[p]
    first[p] = count
end subroutine
