// What is sold.
namespace shop

type price from structure
    long cents
end type

global type item from nonvisualobject
    price cost
    shop::item similar
end type

public function long taxed ()
    return with_tax(cost.cents)
end function
