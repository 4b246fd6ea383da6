// Has no events for failures.
global type deaf from nonvisualobject
end type
