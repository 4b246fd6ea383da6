global type desks from application
end type

global note elsewhere

event open
    Open(elsewhere)
    elsewhere.title = "Elsewhere"
    desk it
    Open(it)
end event
