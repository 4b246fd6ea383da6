// What tests ask for that look at an extension from outside.
global type hosted from nonvisualobject
end type

public function string use_extension ()
    worker its_worker
    long number
    try
        its_worker = create worker
        number = its_worker.add(1, 2) + triple(3)
        destroy its_worker
    catch (ovxruntimeerror failure)
        return String(failure.number) + " " + failure.librarypath + " " + failure.objectname + " " + failure.routinename
    end try
    return String(number)
end function

public function long many_calls (long count)
    worker its_worker
    long i, sum
    its_worker = create worker
    for i = 1 to count
        sum = its_worker.add(sum, i)
    end for
    return sum
end function
