global type ashes from nonvisualobject
end type

event destructor
    bird = create phoenix
end event
