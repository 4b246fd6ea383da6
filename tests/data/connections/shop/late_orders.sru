global type late_orders from orders
end type
