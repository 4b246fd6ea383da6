global type phoenix from nonvisualobject
end type

shared ashes left

event destructor
    left = create ashes
end event
