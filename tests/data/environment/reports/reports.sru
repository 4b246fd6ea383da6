global type reports from nonvisualobject
end type
