global type watched from webbrowser
    string heard
    boolean goes_on
end type

subroutine note (string what)
    heard = heard + what + ";"
end subroutine

public function string news ()
    string all
    Yield()
    all = heard
    heard = ""
    return all
end function

event addresschanged
    note("address " + address)
    if goes_on then
        goes_on = false
        Navigate("certificates")
        Yield()
        note("waited")
    end if
end event

event loadstarted
    note("started")
end event

event historychanged
    note(String(cangoback) + " " + String(cangoforward))
end event

event loadprogress
    note(String(percent))
end event

event loadfailed
    note(String(code) + " " + reason + " " + address)
end event

event titlechanged
    note("title " + title)
end event

event pagecalls
    note(name + "=" + text)
end event

event newwindow
    note(address + " " + String(byuser))
end event

event downloadstarted
    note(String(id) + " " + file)
end event

event downloadprogress
    note(String(id) + " " + String(received) + " " + String(total) + " " + String(bytespersecond) + " " + String(state))
end event

event certificateerror
    note(error)
    if error = "fine" then return 0
    if error = "bad" then return 1
end event
