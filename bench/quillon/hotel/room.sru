global type room from nonvisualobject
    int beds
    decimal{2} rate
    private booking bookings[]
end type

public function boolean is_free (date arrival, date departure)
    int i
    for i = 1 to UpperBound(bookings)
        if arrival < bookings[i].departure and departure > bookings[i].arrival then return false
    end for
    return true
end function

public subroutine book (date arrival, date departure)
    booking b
    b.arrival = arrival
    b.departure = departure
    bookings[UpperBound(bookings) + 1] = b
end subroutine
