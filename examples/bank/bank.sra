// Two accounts, and what happens when the money runs out.
global type bank from application
end type

event open
    account daily
    savings reserve
    daily = create account
    daily.owner = "Ada"
    daily.deposit(100)
    reserve = create savings
    reserve.owner = "Ada"
    reserve.deposit(2000)
    reserve.add_interest()

    move(reserve, daily, 250)
    move(daily, reserve, 500)
    MessageBox("In the end", describe(daily) + "~n" + describe(reserve))
end event

public subroutine move (account source, account target, decimal{2} amount)
    try
        source.transfer(target, amount)
        MessageBox("Moved", amount)
    catch (overdrawn problem)
        MessageBox("Not moved", String(amount, "#,##0.00") + " is " + String(problem.missing, "#,##0.00") + " too much")
    end try
end subroutine

public function string describe (account which)
    return which.title() + ": " + String(which.balance, "#,##0.00")
end function
