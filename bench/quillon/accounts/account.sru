global type account from nonvisualobject
    decimal{2} balance
end type

public subroutine deposit (decimal{2} amount)
    balance += amount
end subroutine

public subroutine interest (decimal{4} rate)
    balance = Min(balance + Round(balance * rate, 2), 1000000)
end subroutine
