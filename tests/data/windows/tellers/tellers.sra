// A form with a control that tells all that it can.
global type tellers from application
end type

event open
    form it
    Open(it)
end event
