// Buyers and sellers of one share: the best offers meet.
global type stockmarket from application
end type

event open
    market m
    offer o
    long i, seed = 1234
    int out
    m = create market
    for i = 1 to 100000
        seed = Mod(seed * 421 + 54773, 259200)
        o.id = i
        o.price = 99 + Mod(Int(seed / 10), 30) / 100
        o.amount = Mod(i * 7, 50) + 1
        if Mod(i, 2) = 0 then
            m.buy(o)
        else
            m.sell(o)
        end if
        if Mod(i, 300) = 0 then m.close_day()
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob("deals " + String(m.deals) + " shares " + String(m.shares) + " turnover " + String(m.turnover, "0.00") + "~n", encodingutf8))
    FileWriteEx(out, Blob("open " + String(UpperBound(m.buying)) + " lapsed " + String(m.lapsed) + "~n", encodingutf8))
end event
