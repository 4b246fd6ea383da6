// A small hotel: bookings by dates, seasons, long stays.
global type hotel from application
end type

event open
    reception r
    long i, refused = 0, nights = 0, room
    date arrival
    int stay
    decimal{2} income = 0, price
    int out
    r = create reception
    for i = 1 to 15000
        arrival = RelativeDate(Date("2026-01-01"), Mod(i * 37, 700))
        stay = Mod(i * 5, 11) + 1
        room = r.book(arrival, stay, Mod(i, 3) + 1)
        if room = 0 then
            refused++
        else
            price = r.price(arrival, stay, room)
            income += price
            nights += stay
        end if
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("refused " + String(refused) + " nights " + String(nights) + " income " + String(income, "#,##0.00") + "~n", encodingutf8))
end event
