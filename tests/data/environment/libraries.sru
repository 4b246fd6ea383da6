// The test has put the same entries into parts.ovl and parts.OVD.
global type libraries from nonvisualobject
end type

// With T for each time, and | for tabs.
private function string plain (string listing)
    long at = Pos(listing, "~t")
    while at > 0
        if Match(Mid(listing, at + 1, 19), "^2[0-9]+-[0-9][0-9]-[0-9][0-9] [0-9][0-9]:[0-9][0-9]:[0-9][0-9]$") then
            listing = Replace(listing, at + 1, 19, "T")
        end if
        listing = Replace(listing, at, 1, "|")
        at = Pos(listing, "~t")
    end while
    return listing
end function

public subroutine test_listings ()
    string unknown = null
    plain(LibraryDirectory("parts.ovl", dirall))          // => "main|T|two  lines and tab|~nlist|T||~nrows|T||~nbare|T||~n"
    plain(LibraryDirectoryEx("parts.ovl", dirgridlet))    // => "list|T||Gridlet~nbare|T||Gridlet~n"
    plain(LibraryDirectoryEx(".\parts.OVD", dirgridlet))  // => "list|T|compiled|Gridlet~n"
    plain(LibraryDirectoryEx("parts.OVD", dirquery))      // => "rows|T||Query~n"
    LibraryDirectory("parts.ovl", dirmenu)                // => ""
    LibraryDirectory("none.ovl", dirall)                  // => ""
    ListAnsiLibraryEntries("parts.ovl", dirall)           // => ""
    LibraryDirectory(unknown, dirall)                     // => null string
end subroutine

public subroutine test_export ()
    LibraryExport("parts.ovl", "MAIN", exportwindow)      // => text of main.srw
    LibraryExport("parts.ovl", "list", exportgridlet)     // => text of list.zur
    LibraryExport("parts.ovl", "main", exportmenu)        // => ""
    LibraryExport("none.ovl", "main", exportwindow)       // => ""
    Left(LibraryExport(GetLibraryList(), "libraries", exportuserobject), 11)  // => // The test
end subroutine

public subroutine test_import ()
    string why
    LibraryImport("parts.ovl", "a b", importgridlet, "", why)           // => integer -1
    why                                                                 // => Invalid entry name
    LibraryImport("parts.ovl", "list", importgridlet, "new", why, "c")  // => integer -1
    why                                                                 // => Line 1: No line of a Gridlet's definition begins with new
    LibraryExport("parts.ovl", "list", exportgridlet)                   // => text of list.zur
    LibraryImport("parts.ovl", "ids", importgridlet, "long id", why)    // => integer 1
    why                                                                 // => ""
    LibraryExport("parts.ovl", "ids", exportgridlet)                    // => long id
end subroutine

public subroutine test_create_and_delete ()
    string unknown = null
    LibraryCreate("new.ovl", unknown)                     // => null integer
    GetOVLBinaryType("new.ovl")                           // => integer 0
    LibraryCreate("new.ovl", "fresh")                     // => integer 1
    LibraryDirectory("new.ovl", dirall)                   // => ""
    LibraryCreate("parts.ovl")                            // => integer -1
    LibraryDelete("new.ovl", unknown, importgridlet)      // => null integer
    LibraryDelete("new.ovl", "", importgridlet)           // => integer -1
    LibraryDelete("new.ovl")                              // => integer 1
    LibraryDelete("new.ovl")                              // => integer -1
    LibraryDelete("parts.ovl", "bare", importgridlet)     // => integer -1
    LibraryDelete("parts.ovl", "list", importgridlet)     // => integer 1
    plain(LibraryDirectory("parts.ovl", dirgridlet))      // => "bare|T||~nids|T||~n"
end subroutine
