global type people_store from datastore
    string gridletname = "people"
    string told
    long change_answer
    long error_answer
end type

event itemchange
    told += "change " + gto.name + " " + data + " " + GetText() + ";"
    return change_answer
end event

event itemvalidationerror
    told += "error " + gto.name + " " + data + ";"
    return error_answer
end event
