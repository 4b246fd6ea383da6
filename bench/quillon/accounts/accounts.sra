global type accounts from application
end type

event open
    account all[]
    long i, r
    decimal{2} total = 0
    for i = 1 to 100
        all[i] = create account
    end for
    for r = 1 to 40000
        for i = 1 to 100
            all[i].deposit(Mod(r + i, 50) * 1.05)
            if Mod(r, 12) = 0 then all[i].interest(0.01)
        end for
    end for
    for i = 1 to 100
        total += all[i].balance
    end for
    MessageBox("", String(Long(total / 1000)))
end event
