// An account that earns interest and charges for taking money out.
global type savings from account
    constant decimal{2} fee = 1.50
    decimal{4} rate = 0.0325
end type

public subroutine withdraw (decimal{2} amount) throws overdrawn
    super::withdraw(amount + fee)
end subroutine

public function string title ()
    return "Savings of " + owner + " at " + String(rate, "0.00%")
end function

public subroutine add_interest ()
    deposit(Round(balance * rate, 2))
end subroutine
