global type form from window
    title = "Late"
    width = 2600, height = 1400
    string told
    desk other
end type

public subroutine tell (string what)
    told = told + what + ";"
end subroutine

event open
    Open(other)
    note.SetData("text/plain", "Ada")
end event

event closequery
    tell("closequery")
    int file = FileOpen("told.txt", filestream, filewrite)
    FileWriteEx(file, Blob(told, encodingutf8))
    FileClose(file)
    Close(other)
end event

type note from olecontrol within form
    x = 40, y = 40, width = 1200, height = 1000
    displaytype = oledisplayicon
end type

event saveobject
    tell("saveobject")
end event

event save
    tell("save")
end event

event datachange
    string text
    GetData(13, text)
    tell(text)
end event

type following from commandbutton within form
    text = "Next"
    x = 40, y = 1100, width = 400, height = 100
end type

event clicked
    tell("next")
end event
