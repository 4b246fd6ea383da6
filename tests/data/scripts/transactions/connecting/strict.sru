// Has nothing deleted.
global type strict from transaction
end type

event sqlpreview
    int zero
    if Pos(sqlsyntax, "delete") = 1 then zero = 1 / zero
    return 0
end event
