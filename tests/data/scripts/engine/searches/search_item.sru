global type search_item from nonvisualobject
    string name
    long number
end type
