global type methods from application
end type

public function long run (long n)
    account a, b
    long i
    a = create account
    b = create savings
    for i = 1 to n
        a.deposit(Mod(i, 100))
        b.deposit(7)
    end for
    return a.balance + b.balance + a.number + b.number
end function

event open
    MessageBox("", run(3000000))
end event

type account from nonvisualobject
    long balance, number
end type

public function long fee (long amount)
    return 1
end function

public subroutine deposit (long amount)
    balance = balance + amount - fee(amount)
    number++
    if balance > 1000000 then balance -= 1000000
end subroutine

type savings from account
end type

public function long fee (long amount)
    return 2
end function
