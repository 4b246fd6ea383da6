// What is delivered, and what it costs.
global type note from window
    title = "Delivery note"
    width = 1500, height = 900
    dotnetobject costs
end type

event open
    costs = message.kernobjectparm
    deliver(2, "Chair", 74.95, 6.5)
    deliver(1, "Lamp", 24.90, 1.2)
    deliver(3, "Shelf", 39.00, 8)
end event

public subroutine deliver (long quantity, string article, decimal{2} price, decimal{2} kilograms)
    costs.Add(quantity, price, kilograms)
    goods.AddItem(String(quantity) + " x " + article)
    total.text = "Goods " + amount(costs.Goods) + ", freight " + amount(costs.Freight) + ", tax " + amount(costs.Tax) + ", total " + amount(costs.Total)
end subroutine

public function string amount (decimal money)
    return String(money, "#,##0.00")
end function

type goods from listbox within note
    x = 40, y = 40, width = 1380, height = 600
end type

type total from statictext within note
    x = 40, y = 680, width = 1380, height = 80
end type
