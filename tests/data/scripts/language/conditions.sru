// `and` and `or` compute both sides, as far as anybody can notice.
type visit from structure
    long number
    date day
    decimal{2} price
    string guest
end type

global type conditions from nonvisualobject
    private visit visits[]
    private long numbers[] = {1, 2, 3}
end type

private subroutine fill ()
    long i
    for i = 1 to 3
        visits[i].number = i
        visits[i].day = Date(2026, 1, 4 - i)
        visits[i].price = i * 1.5
        visits[i].guest = "g" + String(i)
    end for
end subroutine

private function long forget ()
    visit none[]
    visits = none
    return 1
end function

private function string judged (ref visit all[], long i, long k)
    string found
    if all[i].day < all[k].day or (all[i].day = all[k].day and all[i].price > all[k].price) then found = "a"
    if all[i].number > 1 and all[i].day > Date(2026, 1, 1) and all[i].guest = "g2" then found += "b"
    if all[i].number > 5 and all[k].number > 0 then found += "c"
    if numbers[i] > 1 and (numbers[i] < 3 or numbers[k] > 2) then found += "d"
    if not (all[i].number = 1 or all[i].price > 4) then found += "e"
    return found
end function

public subroutine test_both_sides ()
    long i
    for i = 1 to 3
        fill()
        judged(visits, 1, 2)                // => ""
        judged(visits, 2, 1)                // => abde
        judged(visits, 3, 3)                // => d
        judged(visits, 1, 4)                // => error 3
        judged(visits, 4, 1)                // => error 3
        visits[2].day = null
        judged(visits, 2, 1)                // => de
        if visits[1].number = 9 and forget() = 1 then visits[1].number = 7
        UpperBound(visits)                  // => 0
        fill()
        if forget() = 2 and visits[1].number = 1 then fill()  // fails 3
        fill()
        if visits[1].number = 1 and forget() = 2 and visits[1].number = 1 then fill()  // fails 3
    end for
end subroutine

// A null beside an any makes the whole condition null.
public subroutine test_nulls ()
    any truth = true
    boolean unknown = null, holds = false
    IsNull(truth or unknown)                // => true
    if truth or unknown then holds = true
    holds                                   // => false
end subroutine
