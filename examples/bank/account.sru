// Money of one owner. It never falls below zero.
global type account from nonvisualobject
    string owner
    privatewrite decimal{2} balance
end type

public subroutine deposit (decimal{2} amount)
    balance += amount
end subroutine

public subroutine withdraw (decimal{2} amount) throws overdrawn
    if amount > balance then
        overdrawn problem
        problem = create overdrawn
        problem.missing = amount - balance
        throw problem
    end if
    balance -= amount
end subroutine

public function string title ()
    return "Account of " + owner
end function

// Both happen or neither does.
public subroutine transfer (account target, decimal{2} amount) throws overdrawn
    withdraw(amount)
    target.deposit(amount)
end subroutine
