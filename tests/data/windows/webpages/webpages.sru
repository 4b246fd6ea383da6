// What scripts ask of a page and hear of it, with an engine that writes down what it is asked. It tells that as the
// page's source.
global type webpages from nonvisualobject
    watched page
    webbrowser plain
end type

public subroutine test_functions ()
    page = create watched
    page.newwindows = 1
    page.GoBack()                            // => integer 1
    page.GoForward()                         // => integer 1
    page.Refresh()                           // => integer 1
    page.StopNavigation()                    // => unsignedlong 1
    page.Navigate("here")                    // => integer 1
    page.GetSource()                         // => set 0 1;set 1 1;go -1;set 1 1;go 1;set 1 1;reload;stop;set 1 1;navigate here;
    page.CanGoBack()                         // => boolean true
    page.CanGoForward()                      // => boolean false
    page.Zoom(500)                           // => integer 1
    page.Zoom(501)                           // => integer 1
    page.Zoom(-1)                            // => integer 1
    page.GetZoomLevel()                      // => unsignedlong 150
    page.GetDownloadItemCount()              // => integer 3
    page.PauseDownload(7)                    // => integer -4
    page.ResumeDownload(8)                   // => integer -4
    page.CancelDownload(9)                   // => integer -4
    page.GetSource()                         // => zoom 500;zoom 0;zoom 0;pause 7;resume 8;cancel 9;
    page.PrintAsPDF("page.pdf")              // => integer 1
    FileLength("page.pdf")                   // => 4
    page.PrintAsPDF("not/there/page.pdf")    // => integer -1
end subroutine

public subroutine test_nulls ()
    string nothing
    int none
    SetNull(nothing)
    SetNull(none)
    IsNull(page.Navigate(nothing))           // => boolean true
    IsNull(page.Zoom(none))                  // => boolean true
    IsNull(page.PrintAsPDF(nothing))         // => boolean true
    IsNull(page.PauseDownload(none))         // => boolean true
    page.GetSource()                         // => ""
end subroutine

public subroutine test_events ()
    page.news()                              // => ""
    page.Navigate("tell")
    page.news()                              // => address a;started;true false;40;-105 why a;title t;=;a true;1 f;1 5 6 7 2;
end subroutine

// The event that comes first waits, and makes later ones.
public subroutine test_events_while_a_script_waits ()
    page.goes_on = true
    page.Navigate("tell")
    page.news()                              // => address a;started;true false;40;-105 why a;title t;=;a true;1 f;1 5 6 7 2;fine;bad;silent;waited;
end subroutine

// Only a returned 0 lets a wrong certificate pass.
public subroutine test_certificates ()
    page.GetSource()
    page.Navigate("certificates")
    page.news()                              // => fine;bad;silent;
    page.GetSource()                         // => "set 1 1;navigate certificates;accept 1 1;accept 2 0;accept 3 0;accept 4 0;"
    plain = create webbrowser
    plain.Navigate("certificates")
    Yield()
    plain.GetSource()                        // => "set 0 1;set 0 1;navigate certificates;accept 1 0;accept 2 0;accept 3 0;accept 4 0;"
end subroutine

public subroutine test_settings ()
    string value
    WebBrowserSet("language", "de")          // => integer 1
    WebBrowserGet("language", value)         // => integer 1
    value                                    // => de
    WebBrowserSet("other", "x")              // => integer -1
    WebBrowserGet("other", value)            // => integer -1
    value                                    // => ""
    WebBrowserSet("proxy", "")               // => integer 1
    WebBrowserGet("proxy", value)            // => integer 0
end subroutine

// A page without a browser.
public subroutine test_no_engine ()
    WebBrowserSet("engine", "none")          // => integer 1
    plain = create webbrowser
    plain.CanGoBack()                        // => boolean false
    plain.GoBack()                           // => integer -1
    plain.Navigate("here")                   // => integer -1
    plain.StopNavigation()                   // => unsignedlong 4294967295
    plain.GetSource()                        // => ""
    plain.GetZoomLevel()                     // => unsignedlong 1
    plain.GetDownloadItemCount()             // => integer 1
    plain.PauseDownload(1)                   // => integer -1
    plain.Print()                            // => integer -1
    WebBrowserSet("engine", "")              // => integer 1
end subroutine

// Its page is closed while it waits for an answer, and in the middle of its own events.
public subroutine test_destroyed ()
    page.Navigate("tell")
    destroy page
    Yield()
end subroutine
