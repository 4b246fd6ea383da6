// The desk of a library: books go out and come back, late ones cost money, and letters remind people.
global type loans from application
end type

event open
    loan open_loans[]
    date today = Date("2025-01-02"), limit
    decimal{2} fines = 0
    string letter
    long i, j, day, late, letters, number
    for day = 1 to 6000
        today = RelativeDate(today, 1)
        if DayNumber(today) = 1 then continue
        for i = 1 to 8
            number++
            j = UpperBound(open_loans) + 1
            open_loans[j].book = "Book " + String(Mod(number * 7, 500))
            open_loans[j].reader = "Reader " + String(Mod(number * 3, 80))
            open_loans[j].due = RelativeDate(today, 14)
            open_loans[j].back = RelativeDate(today, Mod(number * 11, 24) + 1)
        end for
        loan still[]
        still = no_loans()
        for i = 1 to UpperBound(open_loans)
            if open_loans[i].back <= today then
                late = DaysAfter(open_loans[i].due, today)
                if late > 0 then fines += late * 0.25
            else
                if open_loans[i].due = today then
                    letter = String(today, "ddd, d mmm yyyy") + ": dear " + open_loans[i].reader + ", please bring back " + open_loans[i].book + "~n"
                    letters += Len(letter)
                end if
                still[UpperBound(still) + 1] = open_loans[i]
            end if
        end for
        open_loans = still
    end for
    int out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(letter + String(UpperBound(open_loans)) + " are out, fines " + String(fines, "0.00") + ", letters " + String(letters) + "~n", encodingutf8))
end event

public function loan[] no_loans ()
    loan none[]
    return none
end function
