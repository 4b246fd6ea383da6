global type passenger from nonvisualobject
    long start_floor, target, since
end type
