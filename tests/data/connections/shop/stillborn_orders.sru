// Books, and fails.
global type stillborn_orders from orders
end type

event constructor
    book()
    wait_for(first_customer)
end event
