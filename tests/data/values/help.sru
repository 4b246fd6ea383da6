// The test has made the files, and notes what the desktop is asked to open.
global type help from nonvisualobject
end type

public subroutine test_nothing_is_shown ()
    commandbutton control
    ShowHelp("missing.chm", helpfinder)                             // => integer -1
    ShowHelp("", helpfinder)                                        // => integer -1
    ShowHelp("run.desktop", helpfinder)                             // => integer -1
    ShowHelp("a b.HTML", helpcontext)                               // => integer -1
    ShowHelp("a b.HTML", helpfinder, 5)                             // => integer -1
    ShowHelp("a b.HTML", helpkeyword, 5)                            // => integer -1
    ShowHelp(null, helpfinder)                                      // => null integer
    ShowPopupHelp("some text", control, 1)                          // => integer -1
    ShowPopupHelp("some text", control, null)                       // => null integer
    Beep(-3)                                                        // => integer 1
    Beep(null)                                                      // => null integer
end subroutine

public function int by_context ()
    return ShowHelp("a b.HTML>main", helpcontext, 42)
end function

public function int by_keyword ()
    return ShowHelp("a b.HTML", helpkeyword, "tax rate")
end function

public function int old_contents ()
    return ShowHelp("-old.hlp", helpfinder)
end function
