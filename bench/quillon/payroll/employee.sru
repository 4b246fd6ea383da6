global type employee from nonvisualobject
    double salary
    long hours
end type

public function double tax (double amount)
    if amount > 2200 then return amount * 0.3
    if amount > 2100 then return amount * 0.25
    return amount * 0.2
end function

public function double pay (long month)
    double amount
    amount = salary
    if hours > 160 then amount += (hours - 160) * 25
    return amount - tax(amount)
end function
