// Writes a line for each failure.
global type logging from transaction
    long mark, fired
    boolean forgives
end type

event dberror
    fired++
    insert into log values (:sqlerrortext) using this;
    if forgives then sqlstatus = 0
    if mark <> 0 then rowcount = mark
    return 0
end event
