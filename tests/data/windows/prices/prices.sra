// Prices that stand in their fields before the user comes there.
global type prices from application
end type

event open
    form it
    Open(it)
end event
