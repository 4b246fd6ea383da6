// What pages show to a session that reaches no files.
global type securedpages from nonvisualobject
    webbrowser page
end type

event constructor
    page = create webbrowser
end event

public subroutine test_addresses ()
    page.Navigate("/etc/hostname")                           // => error 69
    page.Navigate("/etc/nothing")                            // => error 69
    page.Navigate("file:///etc/hostname")                    // => error 69
    page.Navigate("FILE:/etc/hostname")                      // => error 69
    page.Navigate("view-source:file:///etc/hostname")        // => error 69
    page.Navigate("view-source: ~tFile:///etc/hostname")     // => error 69
    page.GetSource()                                         // => ""
    page.Navigate("$ADDRESS")                                // => integer 1
    Pos(page.GetSource(), "<p>/seen</p>") > 0                // => boolean true
    page.Navigate("javascript:location = 'file:///etc/hostname'")    // => integer 1
    Pos(page.GetSource(), "<p>/seen</p>") > 0                // => boolean true
end subroutine
