global type desk from window
    title = "Desk"
    width = 2600, height = 1500
    menuname = "m_desk"
    string done
end type

event open
    long row
    for row = 1 to 6
        rows.InsertRow(0)
    end for
end event

event keydown
    passing it
    aside other
    case key
        when keyf3
            look_up()
        when keyf4
            Open(it)
            town.SetFocus()
        when keyf5
            post lead()
        when keyf6
            work(3)
            town.SetFocus()
        when keyf7
            Open(other)
    end case
end event

public subroutine look_up ()
    lookup it
    Open(it)
    town.text = message.stringparm
    town.SelectText(99, 0)
    name.SetFocus()
end subroutine

public subroutine lead ()
    work(2)
    rows.SetFocus()
    rows.SetColumn("price")
end subroutine

public subroutine work (long steps)
    long step
    for step = 1 to steps
        Yield()
    end for
end subroutine

type order from singlelineedit within desk
    x = 40, y = 40, width = 400, height = 90, taborder = 0
end type

event change
    notice it
    called reminder
    long row, column
    case this.text
        when "work"
            parent.work(60)
        when "opens"                               // as a timer does it
            Open(it)
            parent.work(20)
            Close(it)
        when "stays"
            Open(it)
        when "asks"
            MessageBox("Reminder", "Call Ann.")
        when "calls"
            Open(reminder)
        when "leads"
            other.SetFocus()
            parent.work(5)
        when "reads", "writes"
            town.displayonly = (text = "reads")
        when "turns"
            book.SelectTab(3 - book.SelectedTab)
        when "begin"
            for row = 1 to rows.RowCount()
                for column = 1 to 5
                    rows.SetItem(row, column, "")
                end for
            end for
            rows.ScrollToRow(6)
            rows.ScrollToRow(1)
            rows.SetColumn(1)
            name.text = ""
            town.text = ""
            other.text = ""
            book.first.one.text = ""
            book.second.two.text = ""
            book.SelectTab(1)
            urgent.checked = false
            done = ""
        when "tell"
            rows.AcceptText()
            log.text = ""
            for row = 1 to 6
                for column = 1 to 5
                    log.text += rows.GetItemString(row, column) + "|"
                end for
                log.text += " "
            end for
            log.text += name.text + "|" + town.text + "|" + other.text + "|" + book.first.one.text
            log.text += "|" + book.second.two.text + "|" + String(urgent.checked) + "|" + done
    end case
end event

type log from statictext within desk
    x = 500, y = 40, width = 2000, height = 90
end type

type named from statictext within desk
    x = 40, y = 160, width = 300, height = 90
    text = "&Name"
end type

type name from singlelineedit within desk
    x = 350, y = 160, width = 600, height = 90
end type

event modified
    done += "name " + text + ","
    parent.work(2)
end event

type placed from statictext within desk
    x = 1000, y = 160, width = 300, height = 90
    text = "T&own"
end type

type town from singlelineedit within desk
    x = 1350, y = 160, width = 600, height = 90
end type

type add from commandbutton within desk
    x = 2000, y = 160, width = 400, height = 90
    text = "&Add"
    default = true
end type

event clicked
    parent.work(2)
    done += "add " + name.text + "/" + town.text + ","
    name.text = ""
    name.SetFocus()
end event

type other from singlelineedit within desk
    x = 40, y = 280, width = 600, height = 90
end type

type urgent from checkbox within desk
    x = 1000, y = 280, width = 300, height = 90
    text = "&Urgent"
end type

event clicked
    parent.work(1)
end event

type offer from commandbutton within desk
    x = 1350, y = 280, width = 400, height = 90
    text = "O&ffer"
end type

event clicked
    parent.work(2)
    done += "offer,"
end event

type rows from gridlet within desk
    x = 40, y = 400, width = 2400, height = 400
    gridletname = "rows"
end type

event itemchange
    parent.work(2)
end event

event rowchange
    parent.work(1)
end event

type book from tab within desk
    x = 40, y = 840, width = 2400, height = 400
end type

event selchanged
    parent.work(1)
end event

type first from userobject within book
    text = "F&irst"
end type

type one from singlelineedit within first
    x = 40, y = 40, width = 600, height = 90
end type

type second from userobject within book
    text = "&Second"
end type

type two from singlelineedit within second
    x = 40, y = 40, width = 600, height = 90
end type
