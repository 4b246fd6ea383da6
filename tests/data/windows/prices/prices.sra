// Prices that stand in their fields before anybody comes there.
global type prices from application
end type

event open
    form it
    Open(it)
end event
