// Compares what was counted in the store with what should be there.
global type stocktake from application
    private int out
    private article articles[]
    private string codes[]
end type

event open
    out = FileOpen("/dev/stdout", filestream, filewrite)
    long i, wrong, counts, round
    difference found[]
    decimal{2} gain, loss
    fill_store(2000)
    for round = 1 to 24
        for i = 1 to 8000
            // the scanner gives "code*pieces"
            if not count(articles[Mod(i * 7919, 2000) + 1].code + "*" + String(Mod(i * round, 23)), round) then wrong++
            counts++
        end for
        if not count("X9999*1", round) then wrong++
        found = differences()
        sort_differences(found)
        gain = 0
        loss = 0
        for i = 1 to UpperBound(found)
            if found[i].value > 0 then
                gain += found[i].value
            else
                loss -= found[i].value
            end if
        end for
        print("round " + String(round) + ": " + String(UpperBound(found)) + " differ, more " + String(gain, "0.00") + ", less " + String(loss, "0.00"))
        for i = 1 to 3
            print("  " + found[i].what.code + " " + found[i].what.name + " " + String(found[i].pieces) + " = " + String(found[i].value, "0.00") + " on " + String(found[i].what.last_counted, "yyyy-mm-dd"))
        end for
        accept()
    end for
    print(String(counts) + " counts, " + String(wrong) + " wrong")
end event

private subroutine fill_store (long count)
    string kinds[] = {"bolt", "nut", "washer", "hinge", "screw", "hook"}
    article a
    long i
    for i = 1 to count
        a.code = String(i + 5000)
        a.name = kinds[Mod(i, 6) + 1] + " " + String(Mod(i, 40) + 3) + " mm"
        a.price = Mod(i * 37, 900) / 100 + 0.05
        a.expected = Mod(i * 11, 150)
        articles[i] = a
        codes[i] = a.code
    end for
end subroutine

private function boolean count (string scan, long round)
    long star, place
    star = Pos(scan, "*")
    if star = 0 then return false
    place = find(Left(scan, star - 1))
    if place = 0 then return false
    articles[place].counted += Long(Mid(scan, star + 1))
    articles[place].last_counted = Date(2026, Mod(round, 12) + 1, Mod(place, 28) + 1)
    return true
end function

private function long find (string code)
    long low = 1, high, middle
    high = UpperBound(codes)
    while low <= high
        middle = (low + high) / 2
        if codes[middle] = code then return middle
        if codes[middle] < code then
            low = middle + 1
        else
            high = middle - 1
        end if
    end while
    return 0
end function

private function difference[] differences ()
    difference result[], d
    long i
    for i = 1 to UpperBound(articles)
        if articles[i].counted <> articles[i].expected then
            d.what = articles[i]
            d.pieces = articles[i].counted - articles[i].expected
            d.value = d.pieces * articles[i].price
            result[UpperBound(result) + 1] = d
        end if
    end for
    return result
end function

// The largest first, whichever way; Shell's method.
private subroutine sort_differences (ref difference rows[])
    long gap, i, j
    difference current
    gap = UpperBound(rows) / 2
    while gap > 0
        for i = gap + 1 to UpperBound(rows)
            current = rows[i]
            j = i
            while j > gap
                if not before(current, rows[j - gap]) then exit
                rows[j] = rows[j - gap]
                j -= gap
            end while
            rows[j] = current
        end for
        gap = gap / 2
    end while
end subroutine

private function boolean before (readonly difference a, readonly difference b)
    if Abs(a.value) <> Abs(b.value) then return Abs(a.value) > Abs(b.value)
    return a.what.code < b.what.code
end function

private subroutine accept ()
    long i
    for i = 1 to UpperBound(articles)
        articles[i].expected = articles[i].counted
        articles[i].counted = 0
    end for
end subroutine

private subroutine print (string line)
    FileWriteEx(out, Blob(line + "~n", encodingutf8))
end subroutine
