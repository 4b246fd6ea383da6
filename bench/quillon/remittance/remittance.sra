// Finds the open items that the payments of a bank statement are for, by the number in their text.
global type remittance from application
end type

// The first run of seven digits, or an empty text.
public function string reference (readonly string purpose)
    long i, run
    string letter
    for i = 1 to Len(purpose)
        letter = Mid(purpose, i, 1)
        if letter >= "0" and letter <= "9" then
            run++
            if run = 7 then return Mid(purpose, i - 6, 7)
        else
            run = 0
        end if
    end for
    return ""
end function

// Items are sorted by number.
public function long finditem (readonly openitem items[], string number)
    long low = 1, high = UpperBound(items), middle
    while low <= high
        middle = (low + high) / 2
        if items[middle].number = number then return middle
        if items[middle].number < number then
            low = middle + 1
        else
            high = middle - 1
        end if
    end while
    return 0
end function

event open
    openitem items[]
    string words[] = {"invoice ", "re. ", "order 12 / ", "thanks for no. ", "RE-"}
    string purpose
    decimal{2} paid, credit = 0
    long i, place, exact, partial, over, lost
    for i = 1 to 2000
        items[i].number = String(1000000 + i * 17)
        items[i].amount = Mod(i * 7919, 90000) / 100
    end for
    for i = 1 to 250000
        place = Mod(i * 13, 2100) + 1
        purpose = words[Mod(i, 5) + 1] + String(1000000 + place * 17) + " of " + String(Mod(i, 28) + 1) + "/11"
        paid = Mod(place * 7919, 90000) / 100
        if Mod(i, 4) = 0 then paid = paid / 2
        place = finditem(items, reference(purpose))
        if place = 0 then
            lost++
            credit += paid
        elseif items[place].amount = paid then
            exact++
            items[place].settled = true
        elseif items[place].amount > paid then
            partial++
            items[place].rest += items[place].amount - paid
        else
            over++
        end if
    end for
    decimal{2} rest = 0
    long settled
    for i = 1 to UpperBound(items)
        rest += items[i].rest
        if items[i].settled then settled++
    end for
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("exact " + String(exact) + " partial " + String(partial) + " over " + String(over) + " lost " + String(lost) + "~n", encodingutf8))
    FileWriteEx(out, Blob("settled " + String(settled) + " rest " + String(rest, "#,##0.00") + " credit " + String(credit, "#,##0.00") + "~n", encodingutf8))
end event
