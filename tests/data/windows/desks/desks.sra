global type desks from application
end type

global note elsewhere
global window frame

event open
    Open(elsewhere)
    elsewhere.title = "Elsewhere"
    desk it
    Open(it)
end event
