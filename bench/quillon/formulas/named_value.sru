global type named_value from expression
    string name
end type

public function double value (name_table names)
    return names.get(name)
end function

public function string text ()
    return name
end function
