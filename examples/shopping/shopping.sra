// A shopping list that is worked by its menu: ./run examples/shopping
global type shopping from application
end type

event open
    list_window it
    Open(it)
end event
