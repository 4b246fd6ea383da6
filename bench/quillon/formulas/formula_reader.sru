global type formula_reader from nonvisualobject
    private string source
    private int place
end type

public function expression read (string text)
    source = text
    place = 1
    expression result = read_sum()
    skip_blanks()
    if place <= Len(source) then fail("what is " + Mid(source, place, 1) + "?")
    return result
end function

private subroutine fail (string text)
    formula_error problem = create formula_error
    problem.text = text
    problem.place = place
    throw problem
end subroutine

private subroutine skip_blanks ()
    while Mid(source, place, 1) = " "
        place++
    end while
end subroutine

private function char next_sign ()
    skip_blanks()
    return Mid(source, place, 1)
end function

private function expression join_sides (char sign, expression left_side, expression right_side)
    operation result = create operation
    result.sign = sign
    result.left_side = left_side
    result.right_side = right_side
    return result
end function

private function expression read_sum ()
    expression result = read_product()
    char sign = next_sign()
    while sign = "+" or sign = "-"
        place++
        result = join_sides(sign, result, read_product())
        sign = next_sign()
    end while
    return result
end function

private function expression read_product ()
    expression result = read_single()
    char sign = next_sign()
    while sign = "*" or sign = "/"
        place++
        result = join_sides(sign, result, read_single())
        sign = next_sign()
    end while
    return result
end function

private function expression read_single ()
    expression result
    constant_value figure
    char sign = next_sign()
    if sign = "(" then
        place++
        result = read_sum()
        if next_sign() <> ")" then fail(") is missing")
        place++
        return result
    end if
    if sign = "-" then
        place++
        figure = create constant_value
        return join_sides("-", figure, read_single())
    end if
    int start = place
    if Match(sign, "[0-9]") then
        while Match(Mid(source, place, 1), "[0-9.]")
            place++
        end while
        figure = create constant_value
        figure.amount = Double(Mid(source, start, place - start))
        return figure
    end if
    while Match(Mid(source, place, 1), "[a-z]")
        place++
    end while
    if place = start then fail("a value is missing")
    string name = Mid(source, start, place - start)
    if next_sign() = "(" then
        place++
        expression first = read_sum()
        if next_sign() <> "," then fail(", is missing")
        place++
        expression second = read_sum()
        if next_sign() <> ")" then fail(") is missing")
        place++
        if name = "max" then return join_sides(">", first, second)
        return join_sides("<", first, second)
    end if
    named_value variable = create named_value
    variable.name = name
    return variable
end function
