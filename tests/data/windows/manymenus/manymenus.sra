global type manymenus from application
end type

global desk the_desk

event open
    Open(the_desk)
end event
