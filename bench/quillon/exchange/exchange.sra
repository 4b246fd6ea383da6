// Amounts in many currencies, turned into another one with four places and a fee.
global type exchange from application
end type

event open
    desk bank
    long i, j
    decimal{2} amount, got, fees, sums[5]
    string codes[] = {"EUR", "USD", "GBP", "CHF", "JPY"}
    string told
    bank = create desk
    bank.set("EUR", 1)
    bank.set("USD", 1.0857)
    bank.set("GBP", 0.8612)
    bank.set("CHF", 0.9433)
    bank.set("JPY", 162.35)
    for i = 1 to 1500000
        j = Mod(i, 5) + 1
        amount = Mod(i, 900) + 0.25
        got = bank.change(amount, codes[j], codes[Mod(i * 3, 5) + 1], fees)
        sums[j] += got
    end for
    for j = 1 to 5
        told += String(sums[j], "0.00") + " "
    end for
    MessageBox("", told + String(fees, "0.00"))
end event
