// What scripts share with the desktop. What goes wrong stands in the title.
global type form from window
    title = "Desktop"
    width = 2000, height = 1200
    event told ovm_custom01
end type

// Sends another message, and still knows its own.
event told
    Send(Handle(share), 1025, 7, 8)
    is("message", String(message.number) + " " + String(message.wordparm) + " " + String(message.longparm), "1024 5 6")
    is("its window", String(message.handle = Handle(this)), "true")
end event

event keydown
    if key = keyf1 then ShowPopupHelp("Key help", share, 0)
end event

public subroutine is (string what, string got, string wanted)
    if got = wanted then return
    title = title + "; " + what + " gives '" + got + "', not '" + wanted + "'"
end subroutine

type pick from commandbutton within form
    x = 40, y = 40
    text = "Pick"
    string kept[]
end type

event clicked
    string path, file
    string files[]
    parent.is("save", String(GetFileSaveName("Save as", path, file, "txt", "Texts,*.txt")), "1")
    parent.is("saved file", file, "letter.txt")
    parent.is("current folder", GetCurrentDirectory() + "/" + file, path)
    parent.is("open", String(GetFileOpenName("Open", path, files)), "1")
    parent.is("opened files", String(UpperBound(files)) + files[1] + files[2], "2one.txttwo.txt")
    files[4] = "more"
    parent.is("a new item", String(Len(files[3])), "0")
    parent.is("their folder", path, GetCurrentDirectory())
    kept[2] = ""
    parent.is("open one", String(GetFileOpenName("Open", path, kept[2])) + kept[2], "1one.txt")
    parent.is("declined", String(GetFileOpenName("Open", path, file)), "0")
    parent.is("kept", file, "letter.txt")
    parent.is("folder", String(GetFolder("Folder", path)), "1")
    parent.is("same folder", path, GetCurrentDirectory())
end event

type share from commandbutton within form
    x = 40, y = 160
    text = "Share"
    event heard ovm_custom02
end type

event heard
    parent.is("inner message", String(message.number) + String(message.handle = Handle(this)), "1025true")
end event

event clicked
    Send(Handle(parent), 1024, 5, 6)
    long nothing, colour = 255, own[]
    parent.is("clipboard", ClipboardSys("grün~r~nrot"), "before")
    parent.is("its new text", ClipboardSys(), "grün~r~nrot")
    ClipboardSys(Fill("ä~r~n€", 10000000))
    parent.is("large text", String(ClipboardSys() = Fill("ä~r~n€", 10000000)), "true")
    parent.is("rgb", String(Rgb(300, 1, 2)), "131372")
    SetNull(nothing)
    if not IsNull(Rgb(1, nothing, 2)) then parent.title = "null"
    own[1] = 65280
    parent.is("colour", String(ChooseColor(colour, own)) + " " + String(colour), "1 65280")
    parent.is("own colours", String(UpperBound(own)) + " " + String(own[2]), "16 16777215")
    parent.is("pointer", String(SetPointer(pointerwait) = pointerinitial), "true")
    parent.is("next pointer", String(SetPointer(pointercross) = pointerwait), "true")
    parent.is("help", String(ShowPopupHelp("Press here", this, 0)), "1")
end event
