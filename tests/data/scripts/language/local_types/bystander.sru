global type bystander from nonvisualobject
end type
