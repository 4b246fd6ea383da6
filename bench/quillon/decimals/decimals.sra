global type decimals from application
end type

public function decimal{2} gross (decimal{2} price, long quantity)
    constant decimal tax = 0.19
    decimal{2} net
    net = price * quantity
    if net > 100 then net -= net * 0.05
    return net + net * tax
end function

event open
    decimal{2} total = 0, price
    long i
    for i = 1 to 3000000
        price = Mod(i, 1000) * 0.01
        total += gross(price, Mod(i, 20) + 1)
    end for
    longlong cents = total * 100
    MessageBox("", cents)
end event
