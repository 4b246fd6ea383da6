global type problem from nonvisualobject
end type
