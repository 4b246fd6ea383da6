global type objects from application
end type

public function item make (long id, long price)
    item new_item
    new_item = create item
    new_item.id = id
    new_item.price = price
    new_item.is_open = true
    return new_item
end function

event open
    item ring[64]
    long total = 0, i, k
    for i = 1 to 64
        ring[i] = make(i, 0)
    end for
    for i = 1 to 5000000
        k = Mod(i, 64) + 1
        total += ring[k].price
        ring[k] = make(i, Mod(i, 10))
    end for
    MessageBox("", total)
end event

type item from nonvisualobject
    long id, price
    boolean is_open
end type
