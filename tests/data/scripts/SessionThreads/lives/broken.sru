global type broken from nonvisualobject
end type

on broken.create
    throw create runtimeerror
end on
