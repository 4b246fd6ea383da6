// Documents in a form, as scripts put them in, look at them and store them.
global type documents from nonvisualobject
    form window_of_both
    olecontrol shown, other
end type

public subroutine write_file (string name, string text)
    int file = FileOpen(name, filestream, filewrite, fileexclusive, filereplace)
    FileWriteEx(file, Blob(text, encodingutf8))
    FileClose(file)
end subroutine

public function string read_file (string name)
    blob bytes
    int file = FileOpen(name, filestream)
    FileReadEx(file, bytes)
    FileClose(file)
    return String(bytes, encodingutf8)
end function

public subroutine test_a_window_opens ()
    Open(window_of_both)                               // => 1
    shown = window_of_both.shown
    other = window_of_both.other
    write_file("offer.pdf", "%PDF-1.4 offer")
    write_file("note.txt", "Ada")
end subroutine

public subroutine test_an_empty_control ()
    blob data
    string text
    shown.activate(oleprimaryverb)                     // => -1
    shown.doverb(0)                                    // => -1
    shown.copy()                                       // => -1
    shown.save()                                       // => -1
    shown.saveas("nothing.ole")                        // => -1
    shown.saveasdirect("nothing.pdf")                  // => -1
    FileExists("nothing.pdf")                          // => false
    shown.getdata(13, text)                            // => -1
    IsNull(shown.objectdata)                           // => true
    shown.documentname + shown.classlongname           // => ""
    shown.clear()                                      // => 0
end subroutine

public subroutine test_files ()
    blob data
    string text
    shown.insertfile("offer.pdf")                      // => 0
    Right(shown.documentname, 10)                      // => /offer.pdf
    shown.classshortname                               // => PDF
    shown.getdata("application/pdf", data)             // => 0
    String(data, encodingutf8)                         // => %PDF-1.4 offer
    shown.getdata(13, text)                            // => -1
    shown.activate(oleactivate)                        // => -3
    shown.doverb(-5)                                   // => -3
    shown.doverb(-3)                                   // => 0
    shown.activate(oledeactivate)                      // => 0
    // What fails leaves the old object alone.
    shown.insertfile("")                               // => -1
    shown.insertfile("missing.pdf")                    // => -1
    shown.insertclass("No.Such.Class")                 // => -1
    shown.open("note.txt")                             // => -1
    shown.open("missing.ole")                          // => -1
    shown.linkto("missing.pdf")                        // => -1
    shown.linkto("offer.pdf", "Sheet1")                // => -2
    shown.setdata("image/png", Blob("nothing"))        // => -1
    shown.setdata(13, "text")                          // => -1
    shown.saveas("no/such/folder")                     // => -9
    shown.saveasdirect("no/such/folder")               // => -9
    shown.objectdata = Blob("ab")                      // fails 113
    shown.saveasdirect("copy.pdf")                     // => 0
    read_file("copy.pdf")                              // => %PDF-1.4 offer
end subroutine

public subroutine test_data ()
    blob data
    string text
    other.objectdata = shown.objectdata
    other.documentname                                 // => offer.pdf
    other.getdata("application/pdf", data)             // => 0
    String(data, encodingutf8)                         // => %PDF-1.4 offer
    // An empty one, one that stands alone, and one of data.
    other.insertclass("application/vnd.oasis.opendocument.text")    // => 0
    other.documentname                                 // => document.odt
    other.insertclass("application/pdf")               // => -9
    other.insertclass("unknown/type")                  // => -1
    other.objectdata = Blob("%PDF-1.4 alone", encodingutf8)
    other.documentname                                 // => document.pdf
    SetNull(data)
    other.objectdata = data
    other.classshortname                               // => ""
    other.setdata("text/csv", "a,b")                   // => 0
    other.documentname                                 // => document.csv
    other.setdata(13, "grün")                          // => 0
    other.getdata(13, text)                            // => 0
    text                                               // => grün
    other.getdata("text/csv", text)                    // => 0
    text                                               // => grün
    other.getdata("application/pdf", text)             // => -1
    int format
    SetNull(format)
    other.getdata(format, text)                        // => 0
    other.setdata(13, data)                            // => -1
    other.getdata(17, text)                            // => -1
    other.clear()                                      // => 0
    other.setdata("PNG", "text")                       // => -1
    other.setdata(8, page_bitmap())                    // => 0
    other.documentname                                 // => picture.bmp
    other.getdata(8, data)                             // => 0
    data = page_bitmap()                               // => true
end subroutine

// One pixel, without the head that files have.
public function blob page_bitmap ()
    long numbers[] = {40, 1, 1, 1572865, 0, 0, 0, 0, 0, 0, 255}
    blob bytes = Blob(Fill(" ", 44), encodingansi)
    ulong place = 1
    int i
    for i = 1 to 11
        place = BlobEdit(bytes, place, numbers[i])
    end for
    return bytes
end function

public subroutine test_stored_files ()
    shown.saveas("form.ole")                           // => 0
    Right(shown.documentname, 9)                       // => /form.ole
    shown.saveas("./form.ole")                         // => 0
    shown.open("./form.ole")                           // => 0
    shown.insertfile("note.txt")                       // => 0
    other.open("form.ole")                             // => 0
    other.classshortname                               // => PDF
    // The object `other` uses the file now, so no other one may open it.
    shown.open("form.ole")                             // => -9
    shown.classshortname                               // => TXT
    other.setdata("application/pdf", Blob("%PDF-1.4 new", encodingutf8))    // => 0
    other.save()                                       // => 0
    other.clear()                                      // => 0
    shown.open("form.ole")                             // => 0
    shown.saveasdirect("copy.pdf")                     // => 0
    read_file("copy.pdf")                              // => %PDF-1.4 new
end subroutine

public subroutine test_a_stored_file ()
    shown.insertfile("offer.pdf")                      // => 0
    shown.saveas("offer.ole")                          // => 0
end subroutine

public subroutine test_storages ()
    olestorage file, closed
    boolean found
    file = create olestorage
    closed = create olestorage
    file.open("all.ole")                               // => 0
    shown.saveas(file, "offer")                        // => 0
    shown.storage = file                               // => true
    shown.documentname                                 // => all.ole
    other.insertfile("note.txt", file, "note")         // => 0
    other.open(closed, "note")                         // => -2
    other.open(file, "missing")                        // => -9
    other.classshortname                               // => TXT
    file.memberdelete("note")                          // => -4
    other.setdata(13, "changed")                       // => 0
    file.saveas("all2.ole")                            // => 0
    other.classshortname                               // => TXT
    file.close()                                       // => 0
    IsNull(shown.storage)                              // => true
    other.classshortname                               // => ""
    file.open("all2.ole")                              // => 0
    other.open(file, "note")                           // => 0
    other.saveasdirect("note2.txt")                    // => 0
    read_file("note2.txt")                             // => changed
    shown.open(file, "offer")                          // => 0
    shown.classshortname                               // => PDF
    destroy file
    // The control still needs it.
    other.save()                                       // => 0
    destroy closed
end subroutine

public subroutine test_a_document_in_an_inner_storage ()
    olestorage file, inner
    file = create olestorage
    inner = create olestorage
    file.open("outer.ole")                             // => 0
    inner.open("part", storagereadwrite, storageexclusive, file)    // => 0
    other.insertfile("note.txt", inner, "note")        // => 0
    file.saveas("outer2.ole")                          // => 0
    other.classshortname                               // => TXT
    other.setdata(13, "changed since")                 // => 0
    file.close()                                       // => 0
    file.open("outer2.ole")                            // => 0
    inner.open("part", storagereadwrite, storageexclusive, file)    // => 0
    other.open(inner, "note")                          // => 0
    other.saveasdirect("note2.txt")                    // => 0
    read_file("note2.txt")                             // => changed since
    file.close()                                       // => 0
    destroy inner
    destroy file
end subroutine

public subroutine test_texts_with_a_mark ()
    string text
    blob bytes
    write_file("marked.txt", Char(65279) + "Ada")
    other.insertfile("marked.txt")                     // => 0
    other.getdata(13, text)                            // => 0
    text                                               // => Ada
    other.getdata(1, bytes)                            // => 0
    Len(bytes)                                         // => 3
    other.getdata("text/plain", bytes)                 // => 0
    Len(bytes)                                         // => 6
end subroutine

// An office program of old writes compound files.
public subroutine test_a_document_that_is_a_storage ()
    olestorage file
    olestream text
    file = create olestorage
    text = create olestream
    file.open("letter.doc")                            // => 0
    text.open(file, "WordDocument", storagereadwrite)      // => 0
    text.write("Dear Ada")                             // => 16
    text.close()                                       // => 0
    file.close()                                       // => 0
    other.objectdata = read_bytes("letter.doc")
    other.saveasdirect("letter2.doc")                  // => 0
    read_bytes("letter2.doc") = read_bytes("letter.doc")    // => true
    destroy text
    destroy file
end subroutine

public function blob read_bytes (string name)
    blob bytes
    int file = FileOpen(name, filestream)
    FileReadEx(file, bytes)
    FileClose(file)
    return bytes
end function

public subroutine test_a_copied_link ()
    shown.linkto("note.txt")                           // => 0
    shown.copy()                                       // => 0
    other.pastelink()                                  // => 0
    Right(other.linkitem, 9)                           // => /note.txt
    shown.insertfile("note.txt")                       // => 0
    shown.copy()                                       // => 0
    other.pastelink()                                  // => -1
end subroutine

public subroutine test_links ()
    blob data
    shown.linkto("note.txt")                           // => 0
    Right(shown.linkitem, 9)                           // => /note.txt
    write_file("note.txt", "Ada again")
    shown.getdata("text/plain", data)                  // => 0
    String(data, encodingutf8)                         // => Ada again
    shown.setdata(13, "mine")                          // => -1
    shown.updatelinksdialog()                          // => 0
    other.objectdata = shown.objectdata
    Right(other.linkitem, 9)                           // => /note.txt
end subroutine

public subroutine test_the_clipboard ()
    shown.insertfile("offer.pdf")                      // => 0
    shown.cut()                                        // => 0
    shown.classshortname                               // => ""
    other.paste()                                      // => 0
    other.classshortname                               // => PDF
    ClipboardSys("just a text")
    other.paste()                                      // => -1
    other.pastelink()                                  // => -1
    other.classshortname                               // => PDF
end subroutine

public function blob with_length (blob object)
    blob length = Blob(Fill(" ", 4), encodingansi)
    BlobEdit(length, 1, Long(Len(object)))
    return length + object
end function

public subroutine test_documents_of_the_program ()
    later window_of_stored
    int file = FileOpen("stored.bin", filestream, filewrite)
    shown.insertfile("offer.pdf")                      // => 0
    other.insertfile("note.txt")                       // => 0
    FileWriteEx(file, with_length(shown.objectdata) + with_length(other.objectdata))
    FileClose(file)
    Open(window_of_stored)                             // => 1
    window_of_stored.first.documentname                // => offer.pdf
    window_of_stored.second.documentname               // => note.txt
    window_of_stored.third.documentname                // => ""
    Close(window_of_stored)                            // => 1
end subroutine

// What people choose in dialogs.
public function string is_shown (int answer)
    return String(answer) + " " + shown.classshortname + " " + String(shown.displaytype = oledisplayicon)
end function

public subroutine copy_the_offer ()
    other.insertfile("offer.pdf")
    other.copy()
end subroutine

public function string insert_object ()
    return is_shown(shown.insertobject())
end function

public function int lose_the_form ()
    return shown.insertobject()
end function

public function string paste_special ()
    return is_shown(shown.pastespecial())
end function

public function string insert_where_only_links_may_be ()
    shown.contentsallowed = olecontentslinked
    return is_shown(shown.insertobject()) + " " + String(Right(shown.linkitem, 9) = "/note.txt")
end function

public function string load_a_broken_link ()
    write_file("gone.txt", "Ada")
    shown.linkto("gone.txt")
    blob kept = shown.objectdata
    FileDelete("gone.txt")
    other.linkupdateoption = olelinkautomatic
    other.objectdata = kept
    Yield()
    return other.classshortname
end function

public subroutine open_with_the_focus ()
    other.activation = oletriggergetfocus
end subroutine

public function string update_a_broken_link ()
    FileDelete("note.txt")
    return is_shown(shown.updatelinksdialog()) + " " + String(shown.linkupdateoption = olelinkmanual)
end function

public subroutine test_what_is_no_component ()
    longptr pointer
    shown.clear()                                      // => 0
    shown.selectobject(1)                              // => -1
    shown.insertfile("note.txt")                       // => 0
    shown.selectobject(1)                              // => 0
    shown.getnativepointer(pointer)                    // => 0
    shown.releasenativepointer(pointer)                // => 0
    ClipboardSys("just a text")
    shown.pastespecial()                               // => -1
end subroutine

// Each write fails, and the object stays with its file.
public function string stored_on_a_full_disk ()
    string results
    results = String(shown.saveas("full.ole")) + String(shown.saveasdirect("copy.pdf")) + " "
    results += String(shown.classshortname) + String(FileExists("full.ole"))
    shown.setdata("application/pdf", Blob("%PDF-1.4 " + Fill("x", 9000), encodingutf8))
    return results + String(shown.save()) + shown.classshortname
end function

public function string stored_after_it ()
    string text
    shown.save()
    shown.saveasdirect("copy.pdf")
    return String(shown.save()) + Left(read_file("copy.pdf"), 10)
end function
