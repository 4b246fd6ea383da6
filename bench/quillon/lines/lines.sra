global type lines from application
end type

event open
    string texts[] = {"4711;Ada Lovelace;12 St James's Square;London;1815-12-10", "4712;Jürgen Groß;Köln", "end"}
    string line
    long i, total = 0
    int file = FileOpen("lines.tmp", fileline, filewrite, fileexclusive, filereplace, encodingutf8)
    for i = 1 to 3000000
        FileWriteEx(file, texts[Mod(i, 3) + 1])
    end for
    FileClose(file)
    file = FileOpen("lines.tmp")
    while FileReadEx(file, line) >= 0
        if line = "end" then total++
    end while
    FileClose(file)
    FileDelete("lines.tmp")
    MessageBox("", total)
end event
