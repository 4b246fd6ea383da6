global type services from nonvisualobject
    inet kept
end type

public subroutine test_names ()
    inet web
    greeting own
    service any_one
    string unknown = null
    GetContextService("INTERNETService", web)     // => integer 1
    web.status                                    // => integer 0
    GetContextService("greeting", own)            // => integer 1
    GetContextService("Environment", any_one)     // => integer 1
    GetContextService("Inter", any_one)           // => integer 0
    GetContextService("nonvisualobject", any_one) // => integer 0
    GetContextService(unknown, any_one)           // => null integer
end subroutine

public subroutine test_a_class_goes_before_the_table_and_may_refuse ()
    service found
    GetContextService("KeywordsOfMine", found)    // => integer 7
    IsValid(found)                                // => boolean false
end subroutine

public subroutine test_a_variable_of_another_class ()
    inet web
    GetContextService("Keyword", web)             // => error 23
    GetContextService("Keyword", kept)            // => error 23
    GetContextService("Internet", kept)           // => integer 1
end subroutine

public subroutine test_keywords ()
    contextkeyword keywords
    string found[] = {"a", "b"}
    GetContextService("Keyword", keywords)
    keywords.GetContextKeywords("HOME", found)    // => integer 1
    UpperBound(found)                             // => 1
    Pos(found[1], "orvant-test-") > 0             // => boolean true
    keywords.GetContextKeywords("NOT_SET", found) // => integer -1
    UpperBound(found)                             // => 0
end subroutine

public subroutine test_information ()
    contextinformation about
    string text
    int number
    kernobject host
    GetContextService("ContextInformation", about)
    about.GetName(text)                           // => integer 1
    text                                          // => Orvant Runtime
    about.GetVersionName(text)
    text                                          // => 19.1.0
    about.GetRegistryVersion(text)
    text                                          // => 19.0
    about.GetMinorVersion(number)                 // => integer 1
    number                                        // => integer 1
    about.GetHostObject(host)                     // => integer -1
    text = null
    about.GetShortName(text)                      // => null integer
end subroutine
