global type pdf from nonvisualobject
end type

public subroutine test_settings ()
    int unknown = null
    SetNativePdf(-5)                     // => integer 1
    SetNativePdf()                       // => integer 1
    SetNativePdf(unknown)                // => null integer
    SetNativePdfIncludeFont(0)           // => integer 1
    SetNativePdfAppName(Fill("n", 300))  // => integer 1
    SetNativePdfAppName()                // => integer 1
end subroutine
