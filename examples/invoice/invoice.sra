// An invoice: quantities, prices, a discount for large orders, and taxes that add up to the cent.
global type invoice from application
    constant decimal{2} discount_from = 500
    constant decimal{2} discount = 0.05
end type

type item from structure
    string name
    long quantity
    decimal{2} price
    decimal{2} tax_rate
end type

event open
    item items[]
    add(items, "Desk", 1, 389.00, 0.19)
    add(items, "Chair", 4, 74.95, 0.19)
    add(items, "Handbook", 2, 24.90, 0.07)
    MessageBox("Invoice", listing(items) + summary(items))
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

public function string listing (readonly item items[])
    string text
    long i
    for i = 1 to UpperBound(items)
        text += String(items[i].quantity) + " " + items[i].name + "  " + String(amount(items[i])) + "~n"
    end for
    return text
end function

// The discount goes off each amount before its tax is computed.
public function string summary (readonly item items[])
    decimal{2} net, tax, full
    decimal{2} factor = 1
    long i
    for i = 1 to UpperBound(items)
        full += amount(items[i])
    end for
    if full >= discount_from then factor -= discount
    for i = 1 to UpperBound(items)
        decimal{2} reduced = amount(items[i]) * factor
        net += reduced
        tax += reduced * items[i].tax_rate
    end for
    return "Net " + String(net) + "  tax " + String(tax) + "  total " + String(net + tax)
end function
