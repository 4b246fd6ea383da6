global type shelf from nonvisualobject
    article articles[]
    long count
end type

public function article find (string name)
    long i
    article none
    for i = 1 to count
        if articles[i].name = name then return articles[i]
    end for
    return none
end function

public subroutine add (string name, long amount)
    article added
    added = create article
    added.name = name
    added.amount = amount
    count++
    articles[count] = added
end subroutine

public function boolean take (string name, long amount)
    article found
    found = find(name)
    if not IsValid(found) then return false
    if found.amount < amount then return false
    found.amount -= amount
    return true
end function

public function long total ()
    long i, sum = 0
    for i = 1 to UpperBound(articles)
        sum += articles[i].amount
    end for
    return sum
end function
