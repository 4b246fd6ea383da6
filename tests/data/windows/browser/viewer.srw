global type viewer from window
    title = "Pages", menuname = "m_viewer"
    width = 2400, height = 2000
end type

event open
    page.Navigate(message.stringparm)
end event

subroutine note (string what)
    told.text = told.text + what + "|"
end subroutine

type page from webbrowser within viewer
    x = 20, y = 20, width = 2300, height = 1300
end type

event addresschanged
    note("address " + address)
end event

event loadprogress
    if percent = 100 then note("read")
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

event downloadstarted
    note("file " + String(id) + " " + file)
end event

event downloadprogress
    note("download " + String(id) + " " + String(state) + " " + String(received))
end event

event certificateerror
    note(error)
    if trusts.checked then return 0
end event

type told from multilineedit within viewer
    x = 20, y = 1340, width = 2300, height = 300
end type

type command from singlelineedit within viewer
    x = 20, y = 1660, width = 1500
end type

type go from commandbutton within viewer
    x = 1540, y = 1660, width = 300, text = "&Go"
end type

event clicked
    string verb, rest
    long blank
    told.text = ""
    blank = Pos(command.text + " ", " ")
    verb = Left(command.text, blank - 1)
    rest = Mid(command.text, blank + 1)
    case verb
        when "back"
            note(String(page.GoBack()))
        when "source"
            note(page.GetSource())
        when "zoom"
            note(String(page.Zoom(Integer(rest))) + " " + String(page.GetZoomLevel()))
        when "pdf"
            note(String(page.PrintAsPDF(rest)))
        when "print"
            note("printed " + String(page.Print()))
        when "pause"
            note(String(page.PauseDownload(Integer(rest))))
        when "resume"
            note(String(page.ResumeDownload(Integer(rest))))
        when "cancel"
            note(String(page.CancelDownload(Integer(rest))) + " " + String(page.GetDownloadItemCount()))
        else
            note(String(page.Navigate(command.text)))
    end case
end event

type trusts from checkbox within viewer
    x = 1880, y = 1660, width = 400, text = "&Trusts"
end type
