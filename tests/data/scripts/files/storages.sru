// Compound files: storages within each other, and streams in them.
global type storages from nonvisualobject
end type

public function long written (string name, string text)
    olestorage file
    olestream part
    long count
    file = create olestorage
    part = create olestream
    if file.open(name) <> 0 then return -200
    if part.open(file, "Text") <> 0 then return -201
    count = part.write(text)
    destroy part
    destroy file
    return count
end function

public subroutine test_texts ()
    olestorage file
    olestream part
    string text
    long size
    boolean found
    written("letter.doc", "grün")                      // => 8
    file = create olestorage
    part = create olestream
    file.open("letter.doc", storageread)               // => 0
    file.documentname                                  // => letter.doc
    part.read(text)                                    // => -1
    part.open(file, "text", storageread)               // => 0
    part.open(file, "text", storageread)               // => -3
    part.length(size)                                  // => 0
    size                                               // => 8
    part.read(text, 5)                                 // => 4
    text                                               // => gr
    part.seek(-2, streamfromend)                       // => 0
    part.read(text)                                    // => 2
    text                                               // => n
    part.read(text)                                    // => -100
    part.seek(-3, streamfromcurrent)                   // => 0
    part.seek(-9, streamfromcurrent)                   // => -9
    part.write("x")                                    // => -2
    file.memberexists("TEXT", found)                   // => 0
    found                                              // => true
    file.memberdelete("text")                          // => -4
    part.close()                                       // => 0
    part.close()                                       // => -1
    file.close()                                       // => 0
    file.open("missing.doc", storageread)              // => -1
    destroy part
    destroy file
end subroutine

public subroutine test_folders ()
    olestorage file, folder, other
    olestream part
    string text
    boolean found
    file = create olestorage
    folder = create olestorage
    other = create olestorage
    part = create olestream
    folder.open("Inner", storagereadwrite, storageexclusive, file)  // => -2
    file.open("tree.doc")                              // => 0
    folder.open("Inner", storagereadwrite, storageexclusive, file)  // => 0
    other.open("inner", storagereadwrite, storageexclusive, file)   // => -3
    part.open(folder, "a/b")                           // => -6
    part.open(folder, "Numbers")                       // => 0
    part.write("123")                                  // => 6
    file.memberrename("Inner", "Other")                // => -4
    file.save()                                        // => 0
    part.close()                                       // => -1
    file.memberrename("Inner", "Other")                // => -4
    folder.close()                                     // => 0
    file.memberrename("Inner", "Other")                // => 0
    file.memberrename("Inner", "Next")                 // => -2
    file.saveas("copy.doc")                            // => 0
    file.saveas("copy.doc")                            // => 0
    file.close()                                       // => 0
    file.open("copy.doc")                              // => 0
    folder.open("OTHER", storageread, storageexclusive, file)       // => 0
    part.open(folder, "Numbers", storageread)          // => 0
    file.clear()                                       // => 0
    file.close()                                       // => -99
    part.read(text)                                    // => -1
    folder.close()                                     // => -1
    destroy file
    file = create olestorage
    file.open("tree.doc")                              // => 0
    file.memberexists("Inner", found)                  // => 0
    found                                              // => true
    file.memberdelete("inner")                         // => 0
    file.close()                                       // => 0
    file.open("tree.doc", storageread)                 // => 0
    file.memberexists("Inner", found)                  // => 0
    found                                              // => false
    folder.open("New", storagereadwrite, storageexclusive, file)    // => -3
    destroy file
    destroy folder
    destroy other
    destroy part
end subroutine

public subroutine test_an_open_stream_keeps_its_folder ()
    olestorage file, folder
    olestream part
    file = create olestorage
    folder = create olestorage
    part = create olestream
    file.open("kept.doc")                              // => 0
    folder.open("Inner", storagereadwrite, storageexclusive, file)  // => 0
    part.open(folder, "Numbers")                       // => 0
    destroy folder
    file.memberdelete("Inner")                         // => -4
    file.save()                                        // => 0
    part.close()                                       // => -1
    file.memberdelete("Inner")                         // => 0
    destroy part
    destroy file
end subroutine

public subroutine test_other_files ()
    olestorage file
    blob bytes = Blob("no compound file")
    int text = FileOpen("text.doc", filestream, filewrite)
    FileWriteEx(text, bytes)
    FileClose(text)
    file = create olestorage
    file.open("text.doc")                              // => -1
    FileLength("text.doc")                             // => 32
    destroy file
end subroutine
