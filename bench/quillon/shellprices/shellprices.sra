global type shellprices from application
end type

event open
    double prices[], sum = 0
    long i, seed = 99
    int turn
    for turn = 1 to 30
        for i = 1 to 8000
            seed = Mod(seed * 75 + 74, 65537)
            prices[i] = seed / 7.0e0
        end for
        shellsort(prices)
        sum += prices[1] + prices[4000] + prices[8000]
        for i = 2 to UpperBound(prices)
            if prices[i - 1] > prices[i] then sum = 0
        end for
    end for
    MessageBox("", String(sum, "0.000"))
end event
