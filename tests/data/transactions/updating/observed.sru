global type observed from datastore
end type

event updatestart
    updating.happens("S")
end event

event sql
    updating.happens(String(row))
end event

event dberror
    updating.happens("E")
end event

event updateend
    updating.happens("F")
end event
