global type desk from window
    title = "Desk"
    x = 20, y = 20, width = 2000, height = 2000
    menuname = "m_desk"
    aside beside
    boolean is_cancelled
    long steps
end type

event open
    towns.SetTransObject(sqlca)
    towns.Retrieve()
end event

event keydown
    if key = keyf3 then ask()
    if key = keyf4 then
        work(20)
        ask()
    end if
    if key = keyf7 then question()
end event

public subroutine tell (string what)
    told.text += what + " "
end subroutine

public subroutine ask ()
    scan it
    Open(it)
    tell("scan " + message.stringparm)
end subroutine

public subroutine question ()
    tell("answer " + String(MessageBox("Desk", "Well?", iconquestion, buttonsyesno)))
end subroutine

// Each step takes 50 milliseconds.
public subroutine work (long count)
    long i
    for i = 1 to count
        step.text = String(i)
        Yield()
        if is_cancelled then
            is_cancelled = false
            if i > 30 then tell("late")
            tell("cancelled")
            exit
        end if
    end for
end subroutine

// Shows how far it is, and posts what follows.
public subroutine go_on ()
    steps++
    step.text = String(steps)
    if steps < 1000 then post go_on()
end subroutine

// A field in which a timer lets something happen.
type order from singlelineedit within desk
    x = 1500, y = 40, width = 400, height = 80
    taborder = 0
end type

event change
    string what
    what = text
    if what = "" then return
    text = ""
    if what = "scan" then ask()
    if what = "ask" then question()
    if what = "open" then Open(beside)
    if what = "bare" then
        bare it
        Open(it)
        it.opener = parent
    end if
    if what = "work" then
        work(40)
        tell("saw " + code.text)
    end if
    if what = "disable" then code.enabled = false
    if what = "hide" then code.hide()
    if what = "next record" then
        code.text = ""
        code.enabled = true
        code.show()
    end if
    if what = "save" then towns.Update()
    if what = "sort" then
        towns.SetSort("name desc")
        towns.Sort()
    end if
    if what = "retrieve" then
        towns.Update()
        towns.Retrieve()
    end if
    if what = "wish" then
        pages.selecttab(2)
        pages.second.wish.SetFocus()
    end if
    if what = "first page" then pages.selecttab(1)
    if what = "wished" then tell(pages.first.customer.text + " wishes " + pages.second.wish.text)
    if what = "edit" then
        towns.SetRow(2)
        towns.SetColumn("name")
        towns.SetFocus()
    end if
    if what = "list" then
        long row
        for row = 1 to towns.RowCount()
            tell(towns.GetItemString(row, "name"))
        end for
    end if
end event

type code from singlelineedit within desk
    x = 40, y = 40, width = 600, height = 80
end type

event change
    if Len(text) = 5 and Mid(text, 1, 1) = "6" then place.SetFocus()
end event

type place from singlelineedit within desk
    x = 40, y = 140, width = 600, height = 80
end type

event modified
    if text = "again" then SetFocus()
    if text = "next" then code.SetFocus()
end event

type book from commandbutton within desk
    x = 40, y = 240, width = 400, height = 90
    text = "&Book"
end type

event clicked
    enabled = false
    work(10)
    enabled = true
    tell("booked")
end event

type save from commandbutton within desk
    x = 540, y = 240, width = 400, height = 90
    text = "&Save"
end type

event clicked
    enabled = false
    tell("saved")
end event

type remark from singlelineedit within desk
    x = 40, y = 340, width = 600, height = 80
end type

type start from commandbutton within desk
    x = 40, y = 440, width = 400, height = 90
    text = "S&tart"
end type

event clicked
    work(200)
end event

type stop from commandbutton within desk
    x = 540, y = 440, width = 400, height = 90
    text = "Cancel"
    cancel = true
end type

event clicked
    is_cancelled = true
end event

type chain from commandbutton within desk
    x = 1040, y = 440, width = 400, height = 90
    text = "&Chain"
end type

event clicked
    steps = 0
    post go_on()
    Yield()
    Yield()
    tell("chain " + String(steps))
    steps = 1000
end event

type towns from gridlet within desk
    x = 40, y = 560, width = 1300, height = 500
    gridletname = "towns"
end type

type pages from tab within desk
    x = 40, y = 1100, width = 1300, height = 500
end type

type first from userobject within pages
    text = "First"
end type

type customer from singlelineedit within first
    x = 40, y = 40, width = 600, height = 80
end type

type second from userobject within pages
    text = "Second"
end type

type wish from singlelineedit within second
    x = 40, y = 40, width = 600, height = 80
end type

type step from singlelineedit within desk
    x = 1500, y = 140, width = 400, height = 80
    taborder = 0
end type

type told from singlelineedit within desk
    x = 40, y = 1700, width = 1800, height = 80
    taborder = 0
end type
