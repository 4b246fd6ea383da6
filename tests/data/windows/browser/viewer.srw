global type viewer from window
    title = "Pages"
    width = 2400, height = 2000
end type

event open
    page.Navigate(message.stringparm)
end event

subroutine note (string what)
    told.text = told.text + what + "|"
end subroutine

type page from webbrowser within viewer
    x = 20, y = 20, width = 1800, height = 1300
end type

event addresschanged
    note("address " + address)
end event

event loadprogress
    note(String(percent))
end event

event loadfailed
    note("failed " + String(code) + " " + reason)
end event

event titlechanged
    note("title " + title)
end event

event pagecalls
    note(name + "=" + text)
end event

event historychanged
    note("history " + String(cangoback) + " " + String(cangoforward))
end event

event newwindow
    note("window " + address + " " + String(byuser))
end event

type told from multilineedit within viewer
    x = 20, y = 1340, width = 2300, height = 300
end type

type command from singlelineedit within viewer
    x = 20, y = 1660, width = 1500
end type

type go from commandbutton within viewer
    x = 1540, y = 1660, width = 300, text = "Go"
end type

event clicked
    case command.text
        when "back"
            told.text = String(page.GoBack())
        else
            told.text = String(page.Navigate(command.text))
    end case
end event
