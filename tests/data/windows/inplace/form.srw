global type form from window
    title = "Form"
    width = 2600, height = 1500
    menuname = "m_work"
    string happened
end type

public subroutine note (string what)
    told.text = told.text + what + " "
end subroutine

event open
    paper.InsertClass("Test.Note")
end event

type other from commandbutton within form
    x = 1900, y = 200, width = 500, height = 100
    taborder = 10
    text = "Other"
end type

event clicked
    note(paper.object.Text)
end event

type paper from olecontrol within form
    x = 100, y = 200, width = 1600, height = 600
    taborder = 20
end type

event datachange
    note("changed")
end event

event happens (string what)
    happened += what + " "
    if what = "@WHEN@" then @THEN@
end event

type verbs from commandbutton within form
    x = 1900, y = 400, width = 500, height = 100
    taborder = 30
    text = "Verbs"
end type

event clicked
    told.text = ""
    note(String(paper.Activate(oleprimaryverb)))
    note(String(paper.Activate(oledeactivate)))
    note(String(paper.DoVerb(-5)))
    note(String(paper.Activate(olehide)))
    note(String(paper.Activate(oleopen)))
    note(String(paper.SelectObject(1)))
    note(String(paper.SelectObject(0)))
    note(String(empty.Activate(oleprimaryverb)))
    note(String(empty.SelectObject(1)))
end event

type history from commandbutton within form
    x = 2200, y = 600, width = 300, height = 100
    text = "History"
end type

event clicked
    told.text = happened
    happened = ""
end event

type busy from checkbox within form
    x = 1900, y = 600, width = 500, height = 100
    text = "Busy"
end type

event clicked
    paper.object.Busy = checked
end event

type empty from olecontrol within form
    x = 1900, y = 800, width = 300, height = 100
end type

type told from statictext within form
    x = 100, y = 900, width = 2200, height = 100
end type
