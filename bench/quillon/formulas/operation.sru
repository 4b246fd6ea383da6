global type operation from expression
    char sign
    expression left_side, right_side
end type

public function double value (name_table names)
    double a = left_side.value(names), b = right_side.value(names)
    case sign
        when "+"
            return a + b
        when "-"
            return a - b
        when "*"
            return a * b
        when "/"
            return a / b
        when "<"
            return Min(a, b)
        when ">"
            return Max(a, b)
    end case
    return 0
end function

public function string text ()
    return "(" + left_side.text() + " " + sign + " " + right_side.text() + ")"
end function
