global type people_store from datastore
    string gridletname = "people"
    string told
    long change_answer
    long error_answer
    string hides
    long instead
end type

event itemchange
    told += "change " + gto.name + " " + data + " " + GetText() + ";"
    if hides <> "" then
        SetFilter(hides)
        Filter()
    end if
    if instead > 0 then SetItem(GetRow(), gto.name, instead)
    return change_answer
end event

event itemvalidationerror
    told += "error " + gto.name + " " + data + ";"
    return error_answer
end event
