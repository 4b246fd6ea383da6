// Serves two clients, one after the other, and refuses the third.
global type clerk from nonvisualobject
    long customers
    long clerk
    point point
    shelf stock
    event begins ovm_component_activate
    event rests ovm_component_canbepooled
end type

event constructor
    clerk = 1
end event

event begins
    if customers = 2 then return -1
    customers++
    return 0
end event

event rests
    return 1
end event

public function boolean_list first_of (boolean marks[])
    boolean_list found
    found.boolean_list = marks[1]
    return found
end function
