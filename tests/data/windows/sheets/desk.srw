// A frame with two kinds of sheets: pages have a menu of their own, notes have none.
global type desk from window
    title = "Desk"
    width = 3000, height = 2000
    windowtype = windowmdihelp
    menuname = "m_desk"
    string log
    long pages
end type

public subroutine note (string what)
    log += what + " "
    title = log
end subroutine

event open
    page first
    note(String(OpenSheetWithParm(first, this, this)))
end event

event closequery
    note("asked")
end event

event timer
    page next
    OpenSheetWithParm(next, this, this)
end event
