global type orders from customer
    text = "Orders and what belongs to them"
end type
