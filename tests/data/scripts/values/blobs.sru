// Blobs and the texts in them.
global type blobs from nonvisualobject
    blob field, items[]
end type

public function string bytes_of (blob data)
    byte all[] = GetByteArray(data)
    string text
    long i
    for i = 1 to UpperBound(all)
        text += " " + String(all[i])
    end for
    return Trim(text)
end function

public subroutine test_encodings ()
    byte marked_utf8[] = {239, 187, 191, 65}, marked_utf16[] = {254, 255, 0, 65}
    byte ended[] = {65, 0, 0, 0, 66, 0}, odd[] = {65, 0, 66}
    blob nothing = null
    bytes_of(Blob("AB"))                                            // => 65 0 66 0
    bytes_of(ToUnicode("AB", encodingutf16be))                      // => 0 65 0 66
    bytes_of(ToUTF8("é"))                                           // => 195 169
    bytes_of(ToAnsi(Left("😀", 1)))                                  // => 0
    String(Blob(marked_utf8), encodingutf8)                         // => string A
    FromUnicode(Blob(marked_utf16), encodingutf16be)                // => string A
    FromUnicode(Blob(ended))                                        // => string A
    String(Blob(odd))                                               // => string A
    Len(FromUTF8(Blob(ended)))                                      // => long 1
    String(Blob("A"), "@")                                          // => ""
    String(nothing)                                                 // => null string
    String(Blob("A"), encodingansi)                                 // => string A
    FromUnicode(Blob("A"), null)                                    // => null string
    FromAnsi(nothing)                                               // => null string
    IsNull(GetByteArray(nothing))                                   // => true
    bytes_of(Blob(GetByteArray(ToUTF8(Fill("é", 20))))) = bytes_of(ToUTF8(Fill("é", 20))) // => true
end subroutine

public subroutine test_parts ()
    blob data = ToAnsi("abcde")
    byte got = 9
    BlobMid(data, 0, 2)                                             // => blob ab
    BlobMid(data, 4)                                                // => blob de
    Len(BlobMid(data, 6))                                           // => long 0
    GetByte(data, 0, got) + got                                     // => 8
    GetByte(data, 5, got)                                           // => integer 1
    got                                                             // => byte 101
    SetByte(data, 6, 65)                                            // => integer -1
    SetByte(data, 5, 65)                                            // => integer 1
    data                                                            // => blob abcdA
end subroutine

public subroutine test_editing ()
    blob data = ToAnsi("abcd"), copy = data
    BlobEdit(data, 2, Long(1))                                      // => null unsignedlong
    BlobEdit(data, 0, Byte(1))                                      // => null unsignedlong
    BlobEdit(data, 4294967295, Long(1))                             // => null unsignedlong
    BlobEdit(data, 1, "A")                                          // => unsignedlong 5
    bytes_of(data)                                                  // => 65 0 0 0
    copy                                                            // => blob abcd
    field = copy
    items[2] = copy
    BlobEdit(field, 2, "X", encodingutf8)                           // => unsignedlong 4
    bytes_of(field)                                                 // => 97 88 0 100
    BlobEdit(items[2], 3, ToAnsi("YZ"))                             // => unsignedlong 5
    items[2]                                                        // => blob abYZ
    BlobEdit(copy, 1, copy)                                         // => unsignedlong 5
end subroutine
