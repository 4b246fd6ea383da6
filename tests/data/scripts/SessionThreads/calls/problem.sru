global type problem from nonvisualobject
    string reason
    point place
end type
