global type line_store from datastore
    string gridletname = "lines"
end type

event retrievestart
    endings.act("retrievestart")
end event

event retrieverow
    endings.act("retrieverow")
end event

event retrieveend
    endings.act("retrieveend")
end event

event sql
    endings.act("sql")
end event

event updatestart
    endings.act("updatestart")
end event

event updateend
    endings.act("updateend")
end event

event rowchanging
    endings.act("rowchanging")
end event

event rowchange
    endings.act("rowchange")
end event

event itemfocuschanged
    endings.act("itemfocuschanged")
end event

event itemchange
    endings.act("itemchange")
end event

event itemvalidationerror
    endings.act("itemvalidationerror")
end event

event dberror
    endings.act("dberror")
end event

event collapsing
    endings.act("collapsing")
end event

event collapsed
    endings.act("collapsed")
end event

event expanding
    endings.act("expanding")
end event

event expanded
    endings.act("expanded")
end event

event printstart
    endings.act("printstart")
end event

event printpage
    endings.act("printpage")
end event

event printend
    endings.act("printend")
end event
