// Means and shares, kept in fields and arrays of amounts.
global type averages from application
    decimal{2} totals[], average
    decimal{4} shares[]
    long counts[]
end type
event open
    long i, n
    decimal{2} sum = 0, amount
    decimal{4} share_sum = 0
    for i = 1 to 50
        totals[i] = 0
    end for
    for i = 1 to 600000
        n = Mod(i, 50) + 1
        amount = Mod(i * 131, 10007) / 100.0
        totals[n] += amount
        counts[n] = counts[n] + 1
        average = totals[n] / counts[n]
        if amount > 0 then shares[n] = average / amount
        sum += average
        share_sum += shares[n]
    end for
    MessageBox("", String(sum, "0.00") + " " + String(share_sum, "0.0000"))
end event
