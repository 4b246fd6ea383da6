global type checker from nonvisualobject
end type

public subroutine check (readonly applicant a) throws invalid
    check_name(a.name)
    check_age(a.age)
    check_income(a.income, a.rent)
end subroutine

private subroutine check_name (string name) throws invalid
    invalid problem
    if Len(name) < 2 or IsNumber(Left(name, 1)) then
        problem = create invalid
        problem.field = "name"
        problem.text = "A name has two letters at least"
        throw problem
    end if
end subroutine

private subroutine check_age (int age) throws invalid
    too_young problem
    invalid other
    if age < 18 then
        problem = create too_young
        problem.field = "age"
        problem.years = 18 - age
        problem.text = "Only " + String(age)
        throw problem
    end if
    if age > 85 then
        other = create invalid
        other.field = "age"
        throw other
    end if
end subroutine

private subroutine check_income (decimal{2} income, decimal{2} rent) throws invalid
    too_poor problem
    if income < rent * 3 then
        problem = create too_poor
        problem.lacking = rent * 3 - income
        problem.text = "The rent is too high"
        throw problem
    end if
end subroutine
