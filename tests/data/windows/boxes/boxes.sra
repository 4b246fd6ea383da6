// Boxes to tick whose column names one value, or two.
global type boxes from application
end type

event open
    form it
    Open(it)
end event
