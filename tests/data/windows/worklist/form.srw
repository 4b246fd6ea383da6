global type form from window
    title = "Tasks"
    width = 2600, height = 1300
end type

public subroutine tell (string what)
    log.text = log.text + what + " "
end subroutine

event open
    tasks.SetTransObject(sqlca)
    tasks.Retrieve()
end event

type tasks from gridlet within form
    x = 40, y = 40, width = 2400, height = 700
    gridletname = "tasks"
end type

event retrieveend
    tell("retrieved")
end event

event rowchange
    tell("row" + String(currentrow))
end event

event itemchange
    tell(gto.name + "=" + data)
    if gto.name = "state" then SetItem(row, "state", data)    // the row counts as edited by the user
end event

event doubleclicked
    this.SelectRow(row, true)
    aside it
    Open(it)
end event

type log from statictext within form
    x = 40, y = 780, width = 2400, height = 160
end type

type new from commandbutton within form
    x = 40, y = 1000, text = "New"
end type

event clicked
    tasks.ScrollToRow(tasks.InsertRow(0))
    tasks.SetFocus()
end event

type save from commandbutton within form
    x = 600, y = 1000, text = "Save"
end type

event clicked
    if tasks.Update() = 1 then
        tell("saved")
    else
        tell(tasks.GetMessageText())
    end if
end event
