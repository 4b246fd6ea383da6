// Does what party.py asks for on the command line, and writes its answers to the standard output.
global type tool from application
    string words[]
    int output
    encoding encodings[] = {encodingansi, encodingutf16le, encodingutf8, encodingutf16be}
end type

private subroutine tell (string text)
    FileWriteEx(output, Blob(text + Char(1)))
end subroutine

private function long read (int file, ref string line)
    if words[3] = "short" then return FileRead(file, line)
    return FileReadEx(file, line)
end function

// lines FILE short|long alone|shared
private subroutine lines ()
    string line
    filelock lock = fileexclusive
    if words[4] = "shared" then lock = fileshared
    int file = FileOpen(words[2], fileline, fileread, lock)
    long count = read(file, line)
    while count >= 0
        tell(String(count) + " " + line)
        count = read(file, line)
    end while
    tell(String(count))
end subroutine

// copy FILE short|long TARGET ENCODING [fail]: leaves it to the runtime to close the files.
private subroutine copy ()
    string line
    long zero = 0
    int source = FileOpen(words[2])
    int target = FileOpen(words[4], fileline, filewrite, fileexclusive, filereplace, encodings[Long(words[5]) + 1])
    while FileReadEx(source, line) >= 0
        if words[3] = "short" then FileWrite(target, line) else FileWriteEx(target, line)
    end while
    if UpperBound(words) > 5 then zero = 1 / zero
end subroutine

// write FILE append|replace TAG COUNT: tells how many lines were written before the first failure.
private subroutine write ()
    int file
    long i
    if words[3] = "append" then
        file = FileOpen(words[2], fileline, filewrite, fileshared, fileappend, encodingutf8)
    else
        file = FileOpen(words[2], fileline, filewrite, fileexclusive, filereplace, encodingutf8)
    end if
    for i = 0 to Long(words[5]) - 1
        if FileWriteEx(file, words[4] + " " + String(i)) < 0 then exit
    end for
    tell(String(i))
    tell(String(FileClose(file)))
end subroutine

event open
    string errors
    long i, at = 1
    commandline += " "
    while at < Len(commandline)
        words[UpperBound(words) + 1] = Mid(commandline, at, Pos(commandline, " ", at) - at)
        at = Pos(commandline, " ", at) + 1
    end while
    output = FileOpen("/dev/stdout", filestream, filewrite)
    case words[1]
        when "lines"
            lines()
        when "copy"
            copy()
        when "write"
            write()
        when "set"  // FILE, then SECTION KEY VALUE for each setting
            for i = 3 to UpperBound(words) step 3
                tell(String(SetProfileString(words[2], words[i], words[i + 1], words[i + 2])))
            end for
        when "get"
            tell(ProfileString(words[2], words[3], words[4], "none"))
        when "register"
            for i = 3 to UpperBound(words)
                tell(String(RegistrySet(words[2], words[i], "")))
            end for
        when "duplicate"
            tell(String(FileCopy(words[2], words[3], true)))
        when "xml"
            for i = 2 to UpperBound(words)
                tell(String(XMLParseFile(words[i], errors, valnever, true)))
            end for
        when "validate"
            tell(String(XMLParseFile(words[2], valalways, true, true)))
    end case
end event
