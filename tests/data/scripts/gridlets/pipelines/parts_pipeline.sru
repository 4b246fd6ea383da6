global type parts_pipeline from pipeline
    string definitionname = "old_parts"
    string told
    boolean stops
end type

event pipestart
    told += "start "
end event

event pipemeter
    told += String(rowsread) + "/" + String(rowswritten) + "/" + String(rowsrefused) + " "
    if stops then Cancel()
end event

event pipeend
    told += "end "
end event
