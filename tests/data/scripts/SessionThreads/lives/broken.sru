global type broken from nonvisualobject
end type

event constructor
    throw create runtimeerror
end event
