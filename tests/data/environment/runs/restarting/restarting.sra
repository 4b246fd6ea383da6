global type restarting from application
    long own = 1
end type

global long everyones = 10

// The files that are there tell which run this is.
event open
    own++
    everyones++
    MessageBox(commandline, own + everyones + message.longparm)
    message.longparm = 100
    if FileOpen("log", fileline, filewrite, fileexclusive) < 0 then MessageBox("locked", "")
    if LibraryCreate("first.ovl") = 1 then
        timing endless = create timing
        endless.start(3600)
        AddToLibraryList("first.ovl")
        this.post say("posted")
        Restart()
        MessageBox("never", "")
    end if
    restarter again = create restarter
    if LibraryCreate("second.ovl") = 1 then again.start(0.01)
end event

public subroutine say (string word)
    MessageBox(word, "")
end subroutine

event close
    MessageBox("close", Right(GetLibraryList(), 9))
end event
