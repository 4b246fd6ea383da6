global type part from nonvisualobject
end type
