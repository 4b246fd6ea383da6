// What pages show to a session that reaches no files.
global type securedpages from nonvisualobject
    webbrowser page
end type

event constructor
    page = create webbrowser
end event

public subroutine test_folders ()
    WebBrowserSet("downloadfolder", "/tmp")                  // => error 69
    WebBrowserSet("datafolder", "/tmp")                      // => error 69
end subroutine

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

public subroutine test_downloads ()
    page.Navigate("$HERE/slow")                              // => integer 1
    Sleep(1)
    page.Navigate("$HERE/rest")                              // => integer 1
    Pos(page.GetSource(), "<p>/rest</p>") > 0                // => boolean true
    Sleep(1)
end subroutine
