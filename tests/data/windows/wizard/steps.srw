// A window whose parts come and go while the user works in it by keys.
global type steps from window
    title = "Steps"
    width = 2600, height = 1700
    step current
    int count
    boolean fails = true
    string log
end type

public subroutine note (string what)
    log += what + " "
    told.text = log
end subroutine

// The next step takes the place of this one.
public subroutine go_on ()
    count++
    closeuserobject(current)
    openuserobject(current, 0, 0)
    if not current.forth.default or not current.back.cancel then note("forgotten")
    note("step " + String(count))
end subroutine

event open
    openuserobject(current, 0, 0)
end event

event keydown
    if key = keyf2 and not KeyDown(keyshift) then note("F2")
    if key = keyf2 and KeyDown(keyshift) then note("Shift+F2")
end event

event closequery
    if not fails then return 0
    fails = false
    step missing
    missing.forth.text = "saved"
end event

type agreed from checkbox within steps
    x = 1300, width = 600
    text = "Agreed"
    threestates = true, thirdstate = true
end type

type clear from commandbutton within steps
    x = 1300, y = 120, width = 600
    text = "Clear"
end type

event clicked
    agreed.checked = false
    note(String(agreed.checked) + String(agreed.thirdstate))
    agreed.thirdstate = true
    note(String(agreed.checked) + String(agreed.thirdstate))
    agreed.checked = true
    agreed.thirdstate = false
    note(String(agreed.checked) + String(agreed.thirdstate))
end event

type pages from tab within steps
    x = 40, y = 700, width = 1200, height = 600
end type

type first from userobject within pages
    text = "&One"
end type

type nothing from singlelineedit within first
end type

type second from userobject within pages
    text = "&Two"
end type

type something from singlelineedit within second
end type

event getfocus
    note("two")
end event

type plants from treeview within steps
    x = 1300, y = 300, width = 1200, height = 600
end type

event constructor
    treeviewitem it
    it.label = "Oak"
    it.data = "tree"
    insertitemlast(0, it)
    it.label = "Elm"
    selectitem(insertitemlast(0, it))
end event

event selchanged
    treeviewitem it
    getitem(newhandle, it)
    string data = it.data
end event

type told from statictext within steps
    y = 1500, width = 2500
end type

type town from dropdownlistbox within steps
    x = 1300, y = 1000, width = 600
    allowediting = true
end type
