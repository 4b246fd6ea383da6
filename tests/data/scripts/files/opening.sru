// Numbers, encodings, sharing and positions of open files.
global type opening from nonvisualobject
end type

private subroutine make (string name, encoding how, string text)
    FileDelete(name)
    int file = FileOpen(name, filetext, filewrite, fileexclusive, filereplace, how)
    FileWriteEx(file, text)
    FileClose(file)
end subroutine

private function boolean opens (fileaccess access, filelock lock)
    return FileClose(FileOpen("shared", filestream, access, lock)) = 1
end function

public subroutine test_numbers ()
    int i, unknown = null
    string nameless = null
    encoding any_encoding = null
    FileOpen("missing")                                                     // => integer -1
    FileExists("missing")                                                   // => false
    FileOpen("no/folder", fileline, filewrite)                              // => integer -1
    FileOpen(".")                                                           // => integer -1
    FileOpen(nameless)                                                      // => null integer
    FileOpen("n", fileline, filewrite, fileshared, fileappend, any_encoding) // => null integer
    FileExists("n")                                                         // => false
    for i = 1 to 40
        FileOpen("n", fileline, filewrite, fileshared) - i                  // => 0
    end for
    FileClose(7)                                                            // => integer 1
    FileClose(7)                                                            // => integer -1
    FileClose(2)                                                            // => 1
    FileOpen("n", fileline, fileread, fileshared)                           // => 2
    FileOpen("n", fileline, fileread, fileshared)                           // => 7
    FileClose(0) + FileClose(-1) + FileClose(41)                            // => -3
    FileClose(unknown)                                                      // => null integer
    FileSeek(unknown, 0)                                                    // => null long
    FileSeek64(41, 0)                                                       // => longlong -1
    for i = 1 to 40
        FileClose(i)
    end for
end subroutine

public subroutine test_marks ()
    FileClose(FileOpen("wide", filestream, filewrite, fileexclusive, filereplace, encodingutf16be))
    FileLength("wide")                                                      // => 2
    FileEncoding("wide")                                                    // => integer 3

    make("text", encodingutf8, "abc")
    FileOpen("text", fileline, filewrite, fileexclusive, filereplace, encodingutf16le) // => -1
    FileOpen("text", fileline, fileread, fileexclusive, fileappend, encodingansi)      // => -1
    FileLength("text")                                                      // => 6
    FileClose(FileOpen("text", fileline, fileread, fileexclusive, filereplace))
    FileLength("text")                                                      // => 6
    FileClose(FileOpen("text", fileline, filewrite, fileexclusive, filereplace))
    FileLength("text")                                                      // => 3
    FileEncoding("text")                                                    // => 2
    FileClose(FileOpen("text", filestream, filewrite, fileexclusive, filereplace))
    FileLength("text")                                                      // => 0
    FileEncoding("text")                                                    // => 0
    FileOpen("text", fileline, filewrite, fileexclusive, fileappend, encodingutf8) // => -1
end subroutine

private function int open_by (filemode mode, fileaccess access, filewritemode how, encoding all[], int asked)
    if asked = 0 then return FileOpen("each", mode, access, fileexclusive, how)
    return FileOpen("each", mode, access, fileexclusive, how, all[asked])
end function

// What goes wrong when the same is written three times. Before that the file has a text in one of the encodings, is
// missing (0) or empty (5).
private function string write_often (filemode mode, filewritemode how, encoding all[], int asked, int before)
    string wanted, text
    int own = 1, file, round
    FileDelete("each")
    if before = 0 and asked > 0 then own = asked
    if before = 5 then FileClose(FileOpen("each", filetext, filewrite))
    if before > 0 and before < 5 then
        own = before
        make("each", all[own], "old")
        if how = fileappend then wanted = "old"
        if how = fileappend and mode = fileline then wanted = "old~r~n"
    end if
    for round = 1 to 3
        file = open_by(mode, filewrite, how, all, asked)
        if asked > 0 and asked <> own then
            if file > 0 then return "opens"
            return ""
        end if
        if file < 0 then return "fails in round " + String(round)
        // A stream that is replaced has what is written, and nothing else, unless its encoding is named.
        if mode = filestream and how = filereplace and asked = 0 and before + round > 1 then own = 1
        if how = filereplace then wanted = ""
        if mode = filestream then FileWriteEx(file, Blob("äb", all[own])) else FileWriteEx(file, "äb")
        FileClose(file)
        wanted += "äb"
        if mode = fileline then wanted += "~r~n"
        file = open_by(filetext, fileread, how, all, asked)
        text = ""
        FileReadEx(file, text)
        FileClose(file)
        if text <> wanted then return "has " + text
    end for
    return ""
end function

public subroutine test_what_works_once_works_again ()
    filemode modes[] = {fileline, filestream, filetext}
    filewritemode ways[] = {fileappend, filereplace}
    encoding all[] = {encodingansi, encodingutf8, encodingutf16le, encodingutf16be}
    string told, wrong
    int mode, how, asked, before
    for mode = 1 to 3
        for how = 1 to 2
            for asked = 0 to 4
                for before = 0 to 5
                    wrong = write_often(modes[mode], ways[how], all, asked, before)
                    if wrong <> "" then told += String(mode) + String(how) + String(asked) + String(before) + " " + wrong + "; "
                end for
            end for
        end for
    end for
    told                                                                    // => ""
end subroutine

// A program may write the mark itself.
public subroutine test_marks_are_not_doubled ()
    int file, i
    blob mark = Blob(Char(-257), encodingutf8)
    for i = 1 to 3
        file = FileOpen("marked", filestream, filewrite, fileexclusive, filereplace, encodingutf8)
        FileWriteEx(file, mark + Blob("a", encodingutf8))                   // => 4
        FileWriteEx(file, mark)                                             // => 3
        FileClose(file)
        FileLength("marked")                                                // => 7
    end for
end subroutine

public subroutine test_sharing ()
    make("shared", encodingansi, "abc")
    int held = FileOpen("shared")
    opens(fileread, fileshared) or opens(filewrite, fileshared)             // => false
    FileOpen("shared", fileline, filewrite, fileshared, filereplace)        // => -1
    FileExists("shared")                                                    // => true
    FileLength("shared")                                                    // => -1
    FileEncoding("shared")                                                  // => null integer
    FileClose(held)
    FileLength("shared")                                                    // => 3

    held = FileOpen("shared", fileline, fileread, filedenywrite)
    opens(fileread, filedenywrite) and opens(fileread, fileshared)          // => true
    opens(filewrite, fileshared) or opens(fileread, filedenyread) or opens(fileread, fileexclusive) // => false
    FileClose(held)

    held = FileOpen("shared", fileline, filewrite, filedenyread)
    opens(filewrite, filedenyread) and opens(filewrite, fileshared)         // => true
    opens(fileread, fileshared) or opens(filewrite, filedenywrite)          // => false
    FileClose(held)
end subroutine

public subroutine test_positions ()
    string line
    make("text", encodingutf8, "one~r~ntwo~r~n")
    int file = FileOpen("text")
    FileSeek(file, 0, seekfromcurrent)                                      // => long 0
    FileRead(file, line)
    FileSeek(file, 0, seekfromcurrent)                                      // => 5
    FileSeek(file, -1)                                                      // => -1
    FileSeek(file, -6, seekfromcurrent)                                     // => -1
    FileSeek(file, 1, seekfromcurrent)                                      // => 6
    FileRead(file, line)
    line                                                                    // => wo
    FileSeek64(file, -9, seekfromend)                                       // => longlong 1
    FileRead(file, line)
    line                                                                    // => ne
    FileClose(file)

    file = FileOpen("text", filestream)
    FileSeek(file, 0, seekfromend)                                          // => 13
    FileSeek64(file, 9223372036854775807, seekfromend)                      // => -1
    FileClose(file)
end subroutine

// The file has a hole, and takes no room.
public subroutine test_beyond_two_gigabytes ()
    int file = FileOpen("large", filestream, filewrite)
    FileSeek(file, 2147483647)                                              // => 2147483647
    FileSeek(file, 1, seekfromcurrent)                                      // => -1
    FileWrite(file, "x")
    FileSeek(file, 0, seekfromcurrent)                                      // => -1
    FileSeek64(file, 0, seekfromcurrent)                                    // => 2147483648
    FileClose(file)
    FileLength("large")                                                     // => long -1
    FileLength64("large")                                                   // => longlong 2147483648
end subroutine

// As a program leaves them that is killed while it writes.
public subroutine test_unfinished_lines ()
    encoding all[] = {encodingansi, encodingutf8, encodingutf16le, encodingutf16be}
    string text
    int file, i
    for i = 1 to 4
        make("log", all[i], "half")
        file = FileOpen("log", fileline, filewrite, fileshared, fileappend, all[i])
        FileWriteEx(file, "one")
        FileWriteEx(file, "two")
        FileClose(file)
        file = FileOpen("log", fileline, filewrite, fileshared, fileappend, all[i])
        FileWriteEx(file, "three")
        FileClose(file)
        file = FileOpen("log", filetext, fileread)
        FileReadEx(file, text)
        FileClose(file)
        text = "half~r~none~r~ntwo~r~nthree~r~n"                            // => true
    end for
end subroutine

public subroutine test_appending_and_seeking ()
    string text
    make("log", encodingansi, "abc")
    int one = FileOpen("log", filestream, filewrite, fileshared), two = FileOpen("log", filestream, filewrite, fileshared)
    FileSeek(one, 0, seekfromcurrent)                                       // => 3
    FileWrite(two, "d")
    FileWrite(one, "e")
    FileSeek(one, 1)
    FileWrite(one, "B")
    FileSeek(one, 0, seekfromend)
    FileWrite(two, "f")
    FileWrite(one, "g")
    FileRead(FileOpen("log", filestream, fileread, fileshared), text)
    text                                                                    // => aBcdefg
end subroutine
