global type patient from datastore
end type

event sql
    if row = 2 then Yield()
end event
