// Run by a host: writes down its events, and starts anew once.
global type served from application
end type

forward prototypes
    public subroutine note (string text)
end prototypes

public subroutine note (string text)
    int file = FileOpen("events.log", filestream, filewrite, fileshared, fileappend)
    FileWriteEx(file, Blob(text + ";", encodingutf8))
    FileClose(file)
end subroutine

event open
    boolean is_first
    is_first = not FileExists("events.log")
    note("open " + commandline)
    if is_first then Restart()
end event

event close
    note("close")
end event
