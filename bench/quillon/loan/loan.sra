global type loan from application
end type

public function long months (decimal{2} debt, decimal{2} rate, decimal{4} interest)
    long count = 0
    while debt > 0 and count < 600
        debt = debt + Round(debt * interest / 12, 2) - rate
        count++
    end while
    return count
end function

event open
    long i, total = 0
    for i = 1 to 30000
        total += months(10000 + i, 150, 0.045)
    end for
    MessageBox("", String(total))
end event
