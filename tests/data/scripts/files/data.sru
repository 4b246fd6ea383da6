// What each mode reads and writes.
global type data from nonvisualobject
    string field
end type

private function int fresh (filemode mode, encoding how)
    FileClose(1)
    FileDelete("f")
    return FileOpen("f", mode, filewrite, fileexclusive, filereplace, how)
end function

private function int reopened (filemode mode)
    FileClose(1)
    return FileOpen("f", mode)
end function

public subroutine test_what_is_refused ()
    string text = "old", unknown = null
    blob bytes = Blob("ab")
    int file = fresh(fileline, encodingansi)
    FileWrite(file, bytes)                              // => integer -1
    FileWriteEx(file, bytes)                            // => long -1
    FileWrite(file, unknown)                            // => null integer
    FileRead(file, text)                                // => integer -1
    FileWriteEx(fresh(filestream, encodingansi), text)  // => -1
    FileWriteEx(file, bytes, 2147483648)                // => -1
    FileWrite(fresh(filetext, encodingansi), text)      // => -1
    FileWrite(9, text)                                  // => -1
    FileWriteEx(file, "abc")                            // => 3
    FileRead(reopened(filetext), text)                  // => -1
    FileWriteEx(file, text)                             // => -1
    FileReadEx(reopened(filestream), text)              // => long -1
    FileReadEx(file, bytes, 2147483648)                 // => -1
    FileRead(reopened(fileline), bytes)                 // => -1
    FileReadEx(file, bytes)                             // => -1
    text + String(Len(bytes))                           // => old4
end subroutine

public subroutine test_lines ()
    string text = null, texts[]
    int file = fresh(fileline, encodingutf16be)
    FileWrite(file, "")                                 // => integer 0
    FileWrite(file, "xä")                               // => 4
    FileWriteEx(file, "z")                              // => long 2
    FileRead(reopened(fileline), text)                  // => 0
    text                                                // => ""
    FileRead(file, field)                               // => 4
    FileReadEx(file, texts[2])                          // => 2
    field + texts[2]                                    // => xäz
    FileRead(file, field)                               // => integer -100
    field                                               // => xä
    FileReadEx(file, field)                             // => long -100
    field                                               // => ""
end subroutine

public subroutine test_streams ()
    blob bytes = Blob(Fill("0123456789", 200000), encodingansi), part
    int file = fresh(filestream, encodingansi)
    FileWrite(file, bytes)                              // => 32765
    FileWriteEx(file, bytes, 5)                         // => 5
    FileWriteEx(file, bytes)                            // => 200000
    FileRead(reopened(filestream), part)                // => 32765
    FileReadEx(file, part, 0)                           // => 0
    FileReadEx(file, part, 5)                           // => 5
    String(part, encodingansi)                          // => 01234
    FileReadEx(file, part)                              // => 200000
    part = bytes                                        // => true
    FileReadEx(file, part)                              // => -100
    FileRead(file, part)                                // => -100
    Len(part)                                           // => 200000
end subroutine

public subroutine test_marks ()
    string text
    blob bytes
    FileWriteEx(fresh(filetext, encodingutf8), "hé")    // => 3
    FileReadEx(reopened(filetext), text)                // => 3
    text                                                // => hé
    FileReadEx(reopened(filetext), bytes, 1)            // => 1
    String(bytes, encodingansi)                         // => h
    FileRead(reopened(filestream), text)                // => 3
    text                                                // => hé
    FileRead(reopened(filestream), bytes)               // => 6

    // A stream that is replaced has lost its mark; text brings it back, bytes don't.
    FileClose(1)
    int file = FileOpen("f", filestream, filewrite, fileexclusive, filereplace)
    FileWrite(file, Blob("ab", encodingansi))
    FileSeek(file, 0, seekfromend)                      // => 2
    FileSeek(file, 0)
    FileWrite(file, "c") + FileWrite(file, "d")         // => 2
    FileSeek(file, 0, seekfromend)                      // => 5
end subroutine

public subroutine test_cuts_fall_between_characters ()
    string text, long_text = "ab" + Fill("😀", 40000)
    encoding encodings[] = {encodingutf8, encodingutf16le, encodingutf16be}
    int i, sizes[] = {32762, 32764, 32764}
    for i = 1 to 3
        FileWrite(fresh(filestream, encodings[i]), long_text) - sizes[i] // => 0
        FileReadEx(reopened(filetext), text)
        text = Left(long_text, Len(text))               // => true

        FileWriteEx(fresh(filetext, encodings[i]), long_text)
        string joined = ""
        reopened(filestream)
        while FileRead(1, text) > 0
            Right(text, 2)                              // => 😀
            joined += text
        end while
        joined = long_text                              // => true

        FileRead(reopened(fileline), text)              // => 32765
        Len(text)                                       // => 32764
        FileRead(1, field)
        text + field = long_text                        // => true
    end for
end subroutine

public subroutine test_bad_utf8 ()
    string text
    int file = fresh(filestream, encodingutf8)
    FileWrite(file, BlobMid(Blob("aä", encodingutf8), 1, 2))
    FileWrite(file, "~nb")
    FileRead(reopened(fileline), text)                  // => 2
    text                                                // => a�
    FileRead(file, text)
    text                                                // => b
    FileReadEx(reopened(fileline), text)                // => error 104
    FileReadEx(file, text)                              // => 1
    FileReadEx(reopened(filetext), text)                // => error 104
end subroutine

public subroutine test_a_reader_sees_what_is_written_meanwhile ()
    string text
    int writer = FileOpen("shared", fileline, filewrite, fileshared, filereplace)
    int reader = FileOpen("shared", fileline, fileread, fileshared)
    FileRead(reader, text)                              // => -100
    FileWrite(writer, "one")
    FileWrite(writer, "two")
    FileRead(reader, text)                              // => 3
    FileSeek(writer, 5)
    FileWrite(writer, "TWO")
    FileReadEx(reader, text)
    text                                                // => TWO
end subroutine

public subroutine test_a_long_run_of_lines ()
    string text
    long i, right
    int file = fresh(fileline, encodingutf8)
    for i = 100000 to 199999
        FileWrite(file, String(i))
    end for
    FileSeek(file, 0, seekfromcurrent)                  // => 800000
    FileSeek(file, -16, seekfromend)                    // => 799984
    FileWrite(file, "change")
    reopened(fileline)
    for i = 100000 to 199999
        if FileRead(file, text) = 6 and text = String(i) then right++
    end for
    right                                               // => 99999
    FileRead(file, text)                                // => -100
end subroutine

public subroutine test_files_without_a_size ()
    blob bytes
    FileReadEx(FileOpen("/proc/self/stat", filestream), bytes) > 50 // => true
end subroutine

// The end of a long text is looked for once.
public subroutine test_a_long_text ()
    string text
    long i, found, started
    FileWriteEx(fresh(filetext, encodingutf8), Fill("ab", 4000000))     // => long 4000000
    FileReadEx(reopened(filetext), text)                                // => long 4000000
    started = Cpu()
    for i = 1 to 8000
        if Mid(text, i, 1) = "a" then found++
    end for
    found                                                               // => long 4000
    Cpu() - started < 1000                                              // => true
end subroutine
