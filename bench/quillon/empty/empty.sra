global type empty from application
end type

event open
end event
