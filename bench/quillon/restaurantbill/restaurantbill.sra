global type restaurantbill from application
end type

event open
    string dishes[] = {"Soup", "Steak", "Pasta", "Salad", "Cake", "Wine"}
    decimal{2} prices[] = {5.90, 24.50, 12.80, 8.40, 4.75, 6.20}
    decimal{2} takings = 0, tips = 0, vat = 0, bill, part
    long table, k
    int guests
    for table = 1 to 900000
        bill = 0
        guests = Mod(table, 4) + 1
        for k = 1 to guests + 1
            bill += prices[Mod(table * k, 6) + 1]
        end for
        if guests > 3 then bill = bill * 0.95
        vat += bill - bill / 1.19
        part = bill / guests
        tips += Ceiling(part) * guests - bill
        takings += bill
    end for
    MessageBox("", String(takings, "0.00") + " " + String(vat, "0.00") + " " + String(tips, "0.00") + " " + String(UpperBound(dishes)))
end event
