global type group_total from structure
    string region
    long month
    long count
    decimal{2} amount
end type
global type salesreport from application
    group_total totals[]
end type

public subroutine add_sale (string region, long month, decimal{2} amount)
    long i
    for i = 1 to UpperBound(totals)
        if totals[i].region = region and totals[i].month = month then
            totals[i].count++
            totals[i].amount += amount
            return
        end if
    end for
    i = UpperBound(totals) + 1
    totals[i].region = region
    totals[i].month = month
    totals[i].count = 1
    totals[i].amount = amount
end subroutine

public subroutine sort_totals ()
    long i, k
    group_total moved
    for i = 2 to UpperBound(totals)
        moved = totals[i]
        k = i - 1
        while k > 0
            if totals[k].amount >= moved.amount then exit
            totals[k + 1] = totals[k]
            k = k - 1
        end while
        totals[k + 1] = moved
    end for
end subroutine

event open
    string regions[] = {"north", "south", "east", "west"}
    long i
    decimal{2} sum = 0
    for i = 1 to 300000
        add_sale(regions[Mod(Int(i / 7), 4) + 1], Mod(i * 5, 12) + 1, Mod(i * 31, 9973) / 100.0)
    end for
    sort_totals()
    for i = 1 to UpperBound(totals)
        sum += totals[i].amount
        if i <= 10 then
            MessageBox("", totals[i].region + " " + String(totals[i].month, "00") + " " + String(totals[i].count) + " "
                + String(totals[i].amount, "#,##0.00"))
        end if
    end for
    MessageBox("", "sum " + String(sum, "#,##0.00"))
end event
