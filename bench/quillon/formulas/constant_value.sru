global type constant_value from expression
    double amount
end type

public function double value (name_table names)
    return amount
end function

public function string text ()
    return String(amount)
end function
