global type tariff from application
end type

public function double price (double weight, int zone, boolean express)
    double amount
    case weight
        when 0 to 1
            amount = 4.5
        when 1 to 5
            amount = 7
        else
            amount = 7 + Ceiling(weight - 5) * 0.8
    end case
    if zone > 2 then amount = amount * 1.5
    if express then amount += 10
    return Round(amount, 2)
end function

event open
    long i
    double total = 0
    for i = 1 to 1000000
        total += price(Mod(i, 300) / 10, Mod(i, 4), Mod(i, 5) = 0)
    end for
    MessageBox("", String(Long(total)))
end event
