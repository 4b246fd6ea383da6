global type article from nonvisualobject
    string name
    long amount
end type
