// The test is the host.
global type hosted from nonvisualobject
end type

public subroutine test_information ()
    contextinformation about
    string text
    int number
    hosted host
    GetContextService("ContextInformation", about)  // => integer 1
    about.GetName(text)                             // => integer 1
    text                                            // => Test Host
    about.GetCompanyName(text)                      // => integer -1
    text                                            // => Test Host
    about.GetShortName(text)                        // => integer 1
    text                                            // => OVRun
    about.GetMajorVersion(number)                   // => integer 1
    number                                          // => integer 3
    about.GetHostObject(host)                       // => integer 1
    host = this                                     // => boolean true
end subroutine

public subroutine test_keywords ()
    contextkeyword keywords
    string found[]
    GetContextService("Keyword", keywords)          // => integer 1
    keywords.GetContextKeywords("known", found)     // => integer 1
    keywords.GetContextKeywords("PATH", found)      // => integer -1
    found[1]                                        // => of the host
    keywords.GetContextKeywords("HOME", found)      // => integer 1
    Left(found[1], 1)                               // => /
end subroutine

public subroutine test_internet ()
    inet web
    internetresult result = create internetresult
    GetContextService("Internet", web)              // => integer 1
    web.GetURL("no url", result)                    // => integer -1
    web.PostURL("no url", Blob("abc"), "", result)  // => integer 1
    web.HyperlinkToURL("-")                         // => integer 1
end subroutine

public subroutine test_what_the_host_lacks_is_built_in ()
    service plain
    GetContextService("Service", plain)             // => integer 1
end subroutine
