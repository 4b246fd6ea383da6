global type clumsy from nonvisualobject
end type

event constructor
    runtimeerror e = create runtimeerror
    e.text = "No shelf is free"
    throw e
end event
