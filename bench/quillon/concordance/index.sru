global type index from nonvisualobject
    private string words[]
    private long counts[]
end type

public subroutine read (readonly string text)
    long i, start = 0
    string letter
    for i = 1 to Len(text)
        letter = Lower(Mid(text, i, 1))
        if (letter >= "a" and letter <= "z") or (letter >= "0" and letter <= "9") then
            if start = 0 then start = i
        elseif start > 0 then
            count(Lower(Mid(text, start, i - start)))
            start = 0
        end if
    end for
end subroutine

private subroutine count (string word)
    long low = 1, high, middle, i
    high = UpperBound(words)
    while low <= high
        middle = (low + high) / 2
        if words[middle] = word then
            counts[middle]++
            return
        end if
        if words[middle] < word then
            low = middle + 1
        else
            high = middle - 1
        end if
    end while
    for i = UpperBound(words) to low step -1
        words[i + 1] = words[i]
        counts[i + 1] = counts[i]
    end for
    words[low] = word
    counts[low] = 1
end subroutine

public function string most ()
    long i, best = 1
    for i = 2 to UpperBound(words)
        if counts[i] > counts[best] then best = i
    end for
    return words[best] + " " + String(counts[best]) + " of " + String(UpperBound(words))
end function
