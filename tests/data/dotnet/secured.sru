// An assembly is native code: a session that may not call that may not load it.
global type secured from nonvisualobject
end type

public subroutine test_loading ()
    dotnetassembly library
    library = create dotnetassembly
    library.loadwithdotnetframework("@FILE@")   // => error 69
    library.loadwithdotnetcore("@FILE@")        // => error 69
end subroutine
