// All that a secured session refuses; the test fills in the calls.
global type secured from nonvisualobject
end type

public subroutine prepare ()
    FileWrite(FileOpen("f", fileline, filewrite, fileshared), "[s]")
    FileOpen("f", fileline, fileread, fileshared)
    FileWrite(FileOpen("a.dtd", fileline, filewrite, fileshared), "<!ELEMENT a EMPTY>")
    CreateDirectory("d")
end subroutine

private subroutine attempt (int which)
    string text, texts[], key = "HKEY_USERS\k"
    compressor packer
    extractor unpacker
    packer = create compressor
    unpacker = create extractor
    olestorage store = create olestorage
    case which
@CASES@
    end case
end subroutine

// The names that the errors tell.
public function string refusals ()
    string names, before = "Function ", behind = " cannot be called from a secured runtime session"
    int which
    for which = 1 to @COUNT@
        try
            attempt(which)
        catch (runtimeerror refusal)
            refusal.number                                                  // => 69
            names += Mid(refusal.text, Len(before) + 1, Pos(refusal.text, behind) - Len(before))
        end try
    end for
    XMLParseString("<a/>")                                                  // => 0
    XMLParseString("<!DOCTYPE a SYSTEM 'a.dtd'><a/>", before)               // => -1
    return names
end function
