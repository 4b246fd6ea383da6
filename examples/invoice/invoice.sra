// An invoice: quantities, prices, a discount for large orders, taxes that add up to the cent, and the day that
// it is due. It is written today, or on the day that the command line names: ./run examples/invoice 2026-03-05
global type invoice from application
    constant decimal{2} discount_from = 500
    constant decimal{2} discount = 0.05
    constant long days_to_pay = 30
end type

type item from structure
    string name
    long quantity
    decimal{2} price
    decimal{2} tax_rate
end type

event open
    date written = Today()
    if IsDate(commandline) then written = Date(commandline)
    item items[]
    add(items, "Desk", 2, 589.00, 0.19)
    add(items, "Chair", 4, 74.95, 0.19)
    add(items, "Handbook", 12, 24.90, 0.07)
    string terms = "Please pay by " + String(due(written), "[longdate]") + "."
    MessageBox("Invoice of " + String(written, "[longdate]"), listing(items) + summary(items) + terms)
end event

public subroutine add (ref item items[], string name, long quantity, decimal{2} price, decimal{2} tax_rate)
    item new_item
    new_item.name = name
    new_item.quantity = quantity
    new_item.price = price
    new_item.tax_rate = tax_rate
    items[UpperBound(items) + 1] = new_item
end subroutine

public function decimal{2} amount (item one)
    return one.quantity * one.price
end function

// Amounts stand below each other.
public function string row (string label, decimal{2} money)
    return Left(label + Space(20), 20) + Right(Space(10) + String(money, "#,##0.00"), 10) + "~n"
end function

public function string listing (readonly item items[])
    string text
    long i
    for i = 1 to UpperBound(items)
        text += row(String(items[i].quantity) + " x " + items[i].name, amount(items[i]))
    end for
    return text + Fill("-", 30) + "~n"
end function

// The discount goes off each amount before its tax is computed.
public function string summary (readonly item items[])
    decimal{2} full, rate, net, tax
    long i
    for i = 1 to UpperBound(items)
        full += amount(items[i])
    end for
    if full >= discount_from then rate = discount
    for i = 1 to UpperBound(items)
        decimal reduced = Round(amount(items[i]) * (1 - rate), 2)
        net += reduced
        tax += Round(reduced * items[i].tax_rate, 2)
    end for
    return row("Discount " + String(rate, "0%"), net - full) + row("Tax", tax) + row("Total", net + tax)
end function

// Nothing is due on a weekend.
public function date due (date written)
    constant int sunday = 1, saturday = 7
    date last = RelativeDate(written, days_to_pay)
    while DayNumber(last) = saturday or DayNumber(last) = sunday
        last = RelativeDate(last, 1)
    end while
    return last
end function
