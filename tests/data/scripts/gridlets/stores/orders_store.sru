// Notes its events.
global type orders_store from datastore
    string gridletname = "orders"
    string told
    long answer
    boolean goes_along
end type

event retrievestart
    told += "start "
    return answer
end event

event retrieverow
    told += "row" + String(row) + " "
    if goes_along then SetRow(row)
end event

event retrieveend
    told += "end" + String(rowcount) + " "
end event

event updateend
    told += "written" + String(rowsinserted) + String(rowsupdated) + String(rowsdeleted) + " "
end event

event rowchanging
    told += String(currentrow) + "to" + String(newrow) + " "
    if answer = 9 then this.SetActionCode(1)
end event

event rowchange
    told += "at" + String(currentrow) + " "
end event

event itemfocuschanged
    told += gto.name + " "
end event

event dberror
    told += "error "
end event
