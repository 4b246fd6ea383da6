global type events from application
end type

event open
    account mine
    long total = 0, i
    mine = create savings
    for i = 1 to 3000000
        total += mine.deposit(Mod(i, 10))
    end for
    MessageBox("", total + mine.changes)
end event

type account from nonvisualobject
    long balance, changes
    event changed (long amount)
    event checked ()
end type

public function long deposit (long amount)
    balance = Mod(balance + amount, 100)
    event changed(amount)
    event checked()
    return balance
end function

event changed
    changes++
end event

type savings from account
end type

public function long deposit (long amount)
    return super::deposit(amount + 1)
end function

event changed
    if amount > 5 then super::event changed(amount)
end event
