global type item from nonvisualobject
end type
