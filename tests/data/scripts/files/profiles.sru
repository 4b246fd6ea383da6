// Settings in initialisation files.
global type profiles from nonvisualobject
end type

private function int number (string text)
    SetProfileString("a.ini", "numbers", "n", text)
    return ProfileInt("a.ini", "Numbers", "N", 77)
end function

public subroutine test_no_file_is_made ()
    string unknown = null
    ProfileString("a.ini", "s", "k", "default")             // => default
    ProfileInt("a.ini", "s", "k", -5)                       // => integer -5
    SetProfileString("a.ini", "s", "k", "v")                // => integer -1
    FileExists("a.ini")                                     // => false
    ProfileInt("a.ini", unknown, "k", 1)                    // => null integer
    ProfileString("a.ini", "s", "k", unknown)               // => null string
    SetProfileString("a.ini", "s", "k", unknown)            // => null integer
end subroutine

public subroutine test_values ()
    FileClose(FileOpen("a.ini", fileline, filewrite, fileexclusive, fileappend, encodingutf16le))
    SetProfileString(".\a.ini", "Größe", "Key", "a = ä")    // => 1
    ProfileString("a.ini", "GRÖßE", "key", "")              // => a = ä
    ProfileString("a.ini", "other", "key", "default")       // => default
    SetProfileString("a.ini", "Größe", "Key", Fill("x", 5000))
    Len(ProfileString("a.ini", "Größe", "Key", ""))         // => 4095
    SetProfileString("a.ini", "Größe", "Key", "")
    ProfileString("a.ini", "Größe", "Key", "default")       // => ""

    number("-12")                                           // => -12
    number("12 ; months")                                   // => 12
    number("0x1F")                                          // => 31
    number("65537")                                         // => 1
    number("many")                                          // => 0
    number("")                                              // => 77

    int held = FileOpen("a.ini", fileline, fileread, filedenywrite)
    SetProfileString("a.ini", "s", "k", "v")                // => -1
end subroutine
