global type name_table from nonvisualobject
    private string names[]
    private double values[]
end type

public subroutine put (string name, double new_value)
    int i
    for i = 1 to UpperBound(names)
        if names[i] = name then
            values[i] = new_value
            return
        end if
    end for
    names[i] = name
    values[i] = new_value
end subroutine

public function double get (string name)
    int i
    for i = 1 to UpperBound(names)
        if names[i] = name then return values[i]
    end for
    formula_error problem = create formula_error
    problem.text = "no name " + name
    throw problem
end function
