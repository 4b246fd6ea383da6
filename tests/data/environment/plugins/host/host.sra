// Loads classes when it ends, and lists libraries.
type loading from nonvisualobject
end type

event destructor
    int i
    for i = 1 to 20
        string wanted = "part" + String(i)
        nonvisualobject part = create using wanted
        AddToLibraryList(Fill("x", i * 100))
    end for
end event

global type host from application
    string own
end type

private function nonvisualobject made ()
    string wanted = "extra"
    return create using wanted
end function

private function string others ()
    return Mid(GetLibraryList(), Len(own) + 1)
end function

public subroutine test_adding ()
    own = GetLibraryList()
    made()                                  // => error 30
    AddToLibraryList(" , ,")                // => integer -2
    AddToLibraryList(" none.ovl ,,@EXTRA@") // => integer 1
    others()                                // => ,none.ovl,@EXTRA@
    made().dynamic name()                   // => extra
end subroutine

public subroutine test_setting ()
    nonvisualobject kept = made()
    SetLibraryList("none.ovl")              // => integer -2
    SetLibraryList(GetLibraryList())        // => integer 1
    others()                                // => ,none.ovl,@EXTRA@
    kept.dynamic name()                     // => extra
    destroy kept
    SetLibraryList("a, ,b")                 // => integer 1
    others()                                // => ,a,,b
    made()                                  // => error 30
end subroutine

public subroutine test_a_library_stays_while_its_script_runs ()
    AddToLibraryList("@EXTRA@")
    nonvisualobject leaving = made()
    leaving.dynamic leave()                 // => integer -2
end subroutine

public subroutine test_classes_load_while_a_library_leaves ()
    nonvisualobject sharing = made()
    sharing.dynamic share(create loading)
    destroy sharing
    SetLibraryList("")                      // => integer 1
    made()                                  // => error 30
end subroutine
