// Does not let its ancestor disconnect.
global type careless from transaction
end type

on careless.destroy
    connecttext = ""
end on
