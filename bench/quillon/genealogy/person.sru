// A person in a family: parents and children know each other.
global type person from nonvisualobject
    string name
    int born, died
    person father, mother
    private person children[]
end type

public subroutine add_child (person child)
    children[UpperBound(children) + 1] = child
end subroutine

public function int generation ()
    int a, b
    if IsValid(father) then a = father.generation()
    if IsValid(mother) then b = mother.generation()
    return Max(a, b) + 1
end function

public function long descendants ()
    long i, result
    for i = 1 to UpperBound(children)
        result += 1 + children[i].descendants()
    end for
    return result
end function

public function int age_in (int year)
    if year < born then return -1
    if died > 0 and year > died then return -1
    return year - born
end function

public function string line_of_fathers ()
    if not IsValid(father) then return name
    return name + ", child of " + father.line_of_fathers()
end function

public function person oldest_living (int year)
    person best, found
    long i
    if age_in(year) >= 0 then best = this
    for i = 1 to UpperBound(children)
        found = children[i].oldest_living(year)
        if IsValid(found) then
            if not IsValid(best) then
                best = found
            elseif found.born < best.born then
                best = found
            end if
        end if
    end for
    return best
end function
