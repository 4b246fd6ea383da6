global type sorting from application
end type

public function boolean before (customer a, customer b)
    if a.balance <> b.balance then return a.balance < b.balance
    return a.id < b.id
end function

public subroutine sort (ref customer list[], long low, long high)
    customer pivot, kept
    long i, j
    while low < high
        pivot = list[(low + high) / 2]
        i = low
        j = high
        while i <= j
            while before(list[i], pivot)
                i++
            end while
            while before(pivot, list[j])
                j--
            end while
            if i <= j then
                kept = list[i]
                list[i] = list[j]
                list[j] = kept
                i++
                j--
            end if
        end while
        sort(list, low, j)
        low = i
    end while
end subroutine

event open
    customer list[]
    long i, r, x = 1, total = 0
    for i = 1 to 20000
        list[i] = create customer
        list[i].id = i
    end for
    for r = 1 to 20
        for i = 1 to UpperBound(list)
            x = Mod(x * 1103 + 12345, 65536)
            list[i].balance = x
        end for
        sort(list, 1, UpperBound(list))
        total += list[r].id
    end for
    MessageBox("", total)
end event

type customer from nonvisualobject
    long id, balance
end type
