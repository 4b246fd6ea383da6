// Compressor and extractor: files and blobs there and back, and what their events may do meanwhile.
global type archives from nonvisualobject
end type

private subroutine fill (string path, string text)
    int file = FileOpen(path, filestream, filewrite, fileshared, filereplace)
    FileWriteEx(file, Blob(text, encodingutf8))
    FileClose(file)
end subroutine

private function string content (string path)
    blob bytes
    int file = FileOpen(path, filestream, fileread)
    FileReadEx(file, bytes)
    FileClose(file)
    return String(bytes, encodingutf8)
end function

public subroutine test_files ()
    compressor packer
    extractor unpacker
    string names[], nothing = null, none[], one[] = {"one"}, two[] = {"in/b", "one"}, gap[]
    blob bytes
    packer = create compressor
    unpacker = create extractor
    CreateDirectory("in")
    fill("in/größe;1.txt", "umlauts")
    fill("in/b", "second")
    fill("one", "alone")
    packer.compress("in", "a.zip")                                  // => long 1
    unpacker.getfilescount("a.zip")                                 // => long 3
    unpacker.getfileslist("a.zip", names)                           // => long 1
    names[1] + " " + names[2] + " " + names[3]                      // => "in/ in/b in/größe;1.txt"
    unpacker.extract("a.zip", "out")                                // => long 1
    content("out/in/größe;1.txt")                                   // => "umlauts"
    unpacker.extract("a.zip", "in\b", bytes)                        // => 1
    String(bytes, encodingutf8)                                     // => second
    unpacker.extract("a.zip", "in/c", bytes)                        // => -1
    Len(bytes)                                                      // => 0
    gap = {"one", nothing}
    packer.compress(two, "b.any", sevenziparchive)                  // => 1
    unpacker.extract("b.any", one, "some")                          // => 1
    FileExists("some/one") and not FileExists("some/b")             // => true
    unpacker.extract("b.any", none, "few")                          // => 1
    FileExists("few/one")                                           // => false
    unpacker.extract("b.any", gap, "few")                           // => null long
    packer.compress(gap, "c.zip")                                   // => null long
    two[2] = "missing"
    packer.compress(two, "c.zip")                                   // => -1
    packer.compress(nothing, "c.zip")                               // => null long
    FileExists("c.zip")                                             // => false
    unpacker.getfilescount("one")                                   // => -1
    unpacker.getfileslist("one", names)                             // => -1
    UpperBound(names)                                               // => 3
end subroutine

public subroutine test_blobs ()
    compressor packer
    extractor unpacker
    blob bytes, packed, unknown = null
    packer = create compressor
    unpacker = create extractor
    bytes = Blob(Fill("long ", 50000))
    packer.compress(bytes, packed)                                  // => 1
    Len(packed) < 1000                                              // => true
    bytes = Blob("old")
    unpacker.extract(packed, bytes)                                 // => 1
    Len(bytes)                                                      // => 100000
    packer.compress(bytes, bytes, xzfile)                           // => 1
    unpacker.extract(bytes, bytes, xzfile)                          // => 1
    Len(bytes)                                                      // => 100000
    unpacker.extract(Blob("no archive"), bytes)                     // => -1
    Len(bytes)                                                      // => 0
    packer.compress(unknown, bytes)                                 // => null long
end subroutine

public subroutine test_passwords ()
    compressor packer
    extractor unpacker
    packer = create compressor
    unpacker = create extractor
    fill("secret", "hidden")
    packer.password = "geheim"
    packer.level = 9
    packer.compress("secret", "s.7z")                               // => -1
    packer.compress("secret", "s.zip")                              // => 1
    unpacker.extract("s.zip", "open")                               // => -1
    unpacker.password = "geheim"
    unpacker.extract("s.zip", "open")                               // => 1
    content("open/secret")                                          // => hidden
end subroutine

// What an event does, and what is left of the call.
private function string run (string wish)
    watched it
    long result
    it = create watched
    it.wish = wish
    result = it.compress("loud", "loud.zip")
    if not IsValid(it) then return "gone " + String(result)
    return it.heard + String(result)
end function

public subroutine test_events ()
    watched it
    CreateDirectory("loud")
    fill("loud/a", "12345")
    run("nothing")                                                  // => "total 5, loud, loud/a, done 5, ended true, 1"
    run("again")                                                    // => "total 5, loud, loud/a, again 1, done 5, ended true, 1"
    FileDelete("loud.zip")
    run("cancel")                                                   // => "total 5, loud, loud/a, cancel 1, ended false, -1"
    run("destroy")                                                  // => "gone -1"
    run("raise")                                                    // => error 1
    FileExists("loud.zip")                                          // => false
    it = create watched
    it.compress("missing", "loud.zip")                              // => -1
    it.heard                                                        // => "failed 11 A file or folder to pack is missing, can't be read or has changed meanwhile., ended false, "
    it.cancel()                                                     // => unsignedlong 0
end subroutine

public subroutine test_target_that_goes ()
    compressor packer
    careless it
    packer = create compressor
    it = create careless
    it.target = create holder
    fill("kept", "text")
    packer.compress("kept", "k.zip")                                // => 1
    it.extract("k.zip", "kept", it.target.data)                     // => error 2
    IsValid(it.target)                                              // => false
end subroutine
