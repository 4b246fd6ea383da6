global type ledger from application
end type

event open
    decimal{2} balance[10], amount, fee, sum = 0
    long i, account, refused = 0
    for i = 1 to 10
        balance[i] = 1000
    end for
    for i = 1 to 4000000
        account = Mod(i, 10) + 1
        amount = Mod(i, 250) + 0.25
        fee = amount * 0.01
        if balance[account] < amount + fee then
            refused++
            balance[account] = balance[account] + 5000.50
        else
            balance[account] -= amount + fee
        end if
    end for
    for i = 1 to 10
        sum += balance[i]
    end for
    MessageBox("", String(refused) + " " + String(Long(sum)))
end event
