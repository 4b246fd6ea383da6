global type invoices from application
end type

public function decimal{2} line_total (decimal{2} price, long quantity, decimal{2} discount)
    return Round(price * quantity * (100 - discount) / 100, 2)
end function

event open
    decimal{2} price, total = 0, tax = 0, amount
    long i
    for i = 1 to 1000000
        price = Mod(i, 997) * 0.37
        amount = line_total(price, Mod(i, 9) + 1, Mod(i, 4) * 5)
        total += amount
        tax += Round(amount * 0.19, 2)
    end for
    MessageBox("", String(Long(total / 1000)))
end event
