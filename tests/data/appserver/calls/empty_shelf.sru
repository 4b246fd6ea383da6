global type empty_shelf from nonvisualobject
    string dish
    long left
end type
