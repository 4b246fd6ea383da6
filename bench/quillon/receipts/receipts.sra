// Adds up receipts with two rates of tax, a discount and cash that is rounded to five cents.
global type receipts from application
end type

type position from structure
    decimal{2} price
    int amount
    boolean reduced
end type

event open
    position lines[]
    decimal{2} gross, tax, taxes, sales, rounded
    long i, j
    for j = 1 to 8
        lines[j].price = j * 3.37 + 0.49
        lines[j].amount = Mod(j, 3) + 1
        lines[j].reduced = Mod(j, 2) = 0
    end for
    for i = 1 to 400000
        lines[Mod(i, 8) + 1].price = Mod(i, 500) / 100.0 + 1
        gross = total(lines, Mod(i, 4), tax)
        sales += gross
        taxes += tax
        rounded += Round(gross * 20, 0) / 20
    end for
    MessageBox("", "sales " + String(sales, "#,##0.00"))
    MessageBox("", "taxes " + String(taxes, "#,##0.00"))
    MessageBox("", "cash  " + String(rounded, "#,##0.00"))
end event

// What the customer pays; the tax in it is rounded for each position.
public function decimal{2} total (position lines[], int discount, ref decimal{2} tax)
    decimal{2} sum, line
    long i
    tax = 0
    for i = 1 to UpperBound(lines)
        line = Round(lines[i].price * lines[i].amount * (100 - discount) / 100, 2)
        sum += line
        if lines[i].reduced then
            tax += Round(line * 7 / 107, 2)
        else
            tax += Round(line * 19 / 119, 2)
        end if
    end for
    return sum
end function
