global type form from window
    title = "Habits"
    width = 2600, height = 1600
    boolean leaves
end type

public subroutine note (string what)
    title += " " + what
end subroutine

event open
    rows.SetItem(rows.InsertRow(0), "name", "Ada")
    rows.SetItem(rows.InsertRow(0), "name", "Bert")
end event

event keydown
    case key
        when keyf2
            note("F2")
        when keyarrowdown
            note("down")
        when keydelete
            note("delete")
        when keyf4
            note("F4")
        when keyf6
            note("F6")
        when keytab
            note("tab")
    end case
end event

// A refused text goes, and all else stays for the case that another window refuses.
event closequery
    leaves = true
    note(String(rows.RowCount()))
    if asks.checked then return 1
end event

type rows from gridlet within form
    width = 1500, height = 700
    gridletname = "rows"
end type

event clicked
    if not (row > 0) then parent.note("heading")
end event

event mousemove
    if KeyDown(keyleftbutton) then parent.note("drawn")
end event

event key
    if key = keyf4 then return 1
end event

event itemvalidationerror
    if leaves then return 2
end event

type save from commandbutton within form
    x = 40, y = 800, text = "&Save"
end type

event clicked
    note("save")
end event

type send from commandbutton within form
    x = 600, y = 800, text = "&Send"
end type

event clicked
    note("send")
end event

type offer from commandbutton within form
    x = 1200, y = 800, text = "&Offer"
end type

// A menu that a script makes.
event clicked
    menu all = create menu, line = create menu, copy = create menu
    line.text = "-"
    copy.text = "Copy"
    all.item[1] = copy
    all.item[2] = line
    all.PopMenu(100, 100)
end event

type asks from checkbox within form
    x = 40, y = 1000, text = "Stays"
end type
