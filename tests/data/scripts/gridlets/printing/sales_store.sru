// Notes its events.
global type sales_store from datastore
    string gridletname = "sales"
    string told
    string refused      // this event answers 1
    boolean cancels
end type

private function long note (string what, string about)
    told += what + about + " "
    if what = refused then return 1
    return 0
end function

event printstart
    return note("start", String(pagesmax))
end event

event printpage
    if cancels then PrintCancel()
    return note("page", String(pagenumber))
end event

event printend
    note("end", String(pagesprinted))
end event

event printmarginchange
    note("margin", Describe("gridlet margin"))
end event

event expanding
    return note("expanding", String(row) + "." + String(grouplevel))
end event

event expanded
    note("expanded", String(row) + "." + String(grouplevel))
end event

event collapsing
    return note("collapsing", String(row) + "." + String(grouplevel))
end event

event collapsed
    note("collapsed", String(row) + "." + String(grouplevel))
end event
