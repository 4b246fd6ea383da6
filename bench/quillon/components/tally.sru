// Served for bench_components.
global type tally from nonvisualobject
    private resultset kept
end type

public function long add (long a, long b)
    return a + b
end function

public subroutine fill (long rows)
    datastore stock = create datastore
    long i
    stock.Create("long id~nstring name~ndouble amount")
    for i = 1 to rows
        stock.ImportString(String(i) + "~tCustomer number " + String(i) + "~t" + String(i * 0.25))
    end for
    stock.GenerateResultSet_RS(kept)
end subroutine

public function resultset all ()
    return kept
end function
