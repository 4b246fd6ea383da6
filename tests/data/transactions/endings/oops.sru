// No runtime error.
global type oops from nonvisualobject
end type
