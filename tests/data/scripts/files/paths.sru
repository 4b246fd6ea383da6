// Files and directories by their path.
global type paths from nonvisualobject
end type

private subroutine make (string name, string text)
    int file = FileOpen(name, filestream, filewrite, fileexclusive, filereplace)
    FileWrite(file, text)
    FileClose(file)
end subroutine

public subroutine test_what_is_not_there ()
    string unknown = null
    FileExists("none") or FileDelete("none") or FileExists("") or FileExists(".") or FileDelete(".") // => false
    FileExists("sh")                        // => false
    FileLength("none")                      // => long -1
    FileLength64(".")                       // => longlong -1
    FileEncoding("none")                    // => null integer
    FileCopy("none", "b")                   // => integer -1
    FileMove("none", "b")                   // => integer -1
    FileExists(unknown)                     // => null boolean
    FileLength64(unknown)                   // => null longlong
    CreateDirectory(unknown)                // => null integer
end subroutine

public subroutine test_copy_and_move ()
    boolean unknown = null
    make("a", "four")
    make("b", "a longer one")
    FileCopy("a", "b")                      // => -2
    FileCopy("a", "b", false)               // => -2
    FileCopy("a", "b", unknown)             // => null integer
    FileMove("a", "b")                      // => -2
    FileLength("b")                         // => 12
    FileCopy("a", "b", true)                // => 1
    FileLength("b")                         // => 4
    FileCopy("a", "./a", true)              // => -2
    FileCopy("a", "none/a")                 // => -2
    FileMove("a", "c")                      // => 1
    FileExists("a")                         // => false
    FileLength("c")                         // => 4

    int held = FileOpen("c", fileline, fileread, fileshared)
    FileDelete("c")                         // => false
    FileMove("c", "d")                      // => -2
    FileCopy("b", "c", true)                // => -2
    FileCopy("c", "d")                      // => 1
    FileClose(held)
    FileDelete("c")                         // => true
end subroutine

public subroutine test_directories ()
    string home = GetCurrentDirectory(), deep = Fill("d", 200)
    CreateDirectory("größe\sub")            // => -1
    CreateDirectory("größe")                // => integer 1
    CreateDirectory("größe")                // => -1
    make("größe\file", "x")
    DirectoryExists("größe\")               // => true
    DirectoryExists("größe/file")           // => false
    RemoveDirectory("größe")                // => -1
    ChangeDirectory("größe/file")           // => -1
    ChangeDirectory("größe")                // => 1
    FileDelete("file")                      // => true
    ChangeDirectory("..")
    RemoveDirectory(".\größe")              // => 1

    CreateDirectory(deep)
    CreateDirectory(deep + "\" + deep)
    ChangeDirectory(deep + "\" + deep)
    GetCurrentDirectory() = home + "/" + deep + "/" + deep // => true
    RemoveDirectory(GetCurrentDirectory())  // => 1
    GetCurrentDirectory()                   // => ""
    ChangeDirectory(home)
end subroutine
