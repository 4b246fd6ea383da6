global type secured from nonvisualobject
end type

// The text of the error that the function of this number raises.
private function string refusal (long number)
    string text
    try
        case number
            when 1
                Post(65535, 0, 0, 0)
            when 2
                Send(65535, 0, 0, 0)
            when 3
                Run("touch made")
            when 4
                DoScript("", text)
            when 5
                LibraryCreate("made")
            when 6
                LibraryDelete("there.ovl")
            when 7
                LibraryDirectory("there.ovl", dirall)
            when 8
                LibraryDirectoryEx("there.ovl", dirall)
            when 9
                ListAnsiLibraryEntries("there.ovl", dirall)
            when 10
                LibraryExport("there.ovl", "x", exportwindow)
            when 11
                LibraryImport("there.ovl", "x", importgridlet, "", text)
            when 12
                SetLibraryList("there.ovl")
            when 13
                AddToLibraryList("there.ovl")
        end case
    catch (runtimeerror e)
        if e.number = 69 then return Mid(e.text, 10, Pos(e.text, " cannot be called from a secured") - 10)
    end try
    return "allowed"
end function

public subroutine test_refusals ()
    string names
    long i
    for i = 1 to 13
        names += refusal(i) + ","
    end for
    names  // => Post,Send,Run,DoScript,LibraryCreate,LibraryDelete,LibraryDirectory,LibraryDirectory,LibraryDirectory,LibraryExport,LibraryImport,SetLibraryList,AddToLibraryList ,
    Pos(GetLibraryList(), "there")     // => 0
    GetOVLBinaryType("there.ovl")      // => integer 2
end subroutine

public subroutine test_the_internet_is_withheld ()
    inet web
    GetContextService("Internet", web) // => integer 0
    web = create inet
    web.GetURL("no url", create internetresult)  // => integer -1
end subroutine
