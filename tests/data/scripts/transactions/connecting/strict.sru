// Has nothing deleted, and looks each time what there is.
global type strict from transaction
    long shown, rows
end type

event sqlpreview
    int zero
    shown++
    select count(*) into :rows from t using this;
    if Pos(sqlsyntax, "delete") = 1 then zero = 1 / zero
    return 0
end event
