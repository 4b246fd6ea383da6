global type exceptions from application
end type

public function long check (long i) throws problem
    if Mod(i, 2) = 0 then return 1
    problem found
    found = create problem
    found.code = Mod(i, 10)
    throw found
end function

public function long work (long i) throws problem
    return check(i) + 1
end function

event open
    long total = 0, i
    for i = 1 to 2000000
        try
            total += work(i)
        catch (problem found)
            total += found.code
        end try
    end for
    MessageBox("", total)
end event

type problem from nonvisualobject
    long code
end type
