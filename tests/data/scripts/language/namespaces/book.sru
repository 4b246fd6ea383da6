using shop

global type book from item
end type

public function item twin ()
    shop::item other = create item
    other.cost.cents = with_tax(cost.cents)
    return other
end function
