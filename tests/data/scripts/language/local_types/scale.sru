global type scale from nonvisualobject
    long most = 2
end type
