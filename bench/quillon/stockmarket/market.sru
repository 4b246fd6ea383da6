global type market from nonvisualobject
    offer buying[]               // the highest price last
    offer selling[]              // the lowest price last
    privatewrite long deals, shares, lapsed
    privatewrite decimal{2} turnover
end type

public subroutine buy (offer o)
    long last
    last = UpperBound(selling)
    while o.amount > 0 and last > 0
        if selling[last].price > o.price then exit
        deal(o, selling[last])
        if selling[last].amount = 0 then
            shorten(selling)
            last --
        end if
    end while
    if o.amount > 0 then insert_buying(o)
end subroutine

public subroutine sell (offer o)
    long last
    last = UpperBound(buying)
    while o.amount > 0 and last > 0
        if buying[last].price < o.price then exit
        deal(o, buying[last])
        if buying[last].amount = 0 then
            shorten(buying)
            last --
        end if
    end while
    if o.amount > 0 then insert_selling(o)
end subroutine

// What found nobody lapses.
public subroutine close_day ()
    offer none[]
    lapsed += UpperBound(buying) + UpperBound(selling)
    buying = none
    selling = none
end subroutine

private subroutine deal (ref offer fresh, ref offer waiting)
    long amount
    amount = Min(fresh.amount, waiting.amount)
    fresh.amount -= amount
    waiting.amount -= amount
    deals++
    shares += amount
    turnover += amount * waiting.price
end subroutine

// Arrays never get shorter, so what stays is copied.
private subroutine shorten (ref offer offers[])
    offer rest[]
    long i
    for i = UpperBound(offers) - 1 to 1 step -1
        rest[i] = offers[i]
    end for
    offers = rest
end subroutine

private subroutine insert_buying (offer o)
    long i
    i = UpperBound(buying)
    while i > 0
        if buying[i].price < o.price then exit
        buying[i + 1] = buying[i]
        i --
    end while
    buying[i + 1] = o
end subroutine

private subroutine insert_selling (offer o)
    long i
    i = UpperBound(selling)
    while i > 0
        if selling[i].price > o.price then exit
        selling[i + 1] = selling[i]
        i --
    end while
    selling[i + 1] = o
end subroutine
