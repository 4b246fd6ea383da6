// Whoever creates it is broken off.
global type suicide from nonvisualobject
end type

event constructor
    destroy this
end event
