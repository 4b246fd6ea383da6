// Writes a line for each failure.
global type logging from transaction
    long mark
end type

event dberror
    insert into log values (:sqlerrortext) using this;
    if mark <> 0 then rowcount = mark
    return 0
end event
