// The configuration lies beside the program.
global type configured from application
end type

public subroutine test_configuration ()
    dotnetassembly library
    library = create dotnetassembly
    library.loadwithdotnetcore("@FILE@", "mine.json")       // => integer 1
    library.loadwithdotnetcore("@FILE@", "others.json")     // => integer -3
end subroutine
