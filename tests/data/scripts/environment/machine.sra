global type machine from application
    environment kept, several[]
end type

public subroutine test_environment ()
    environment e
    e.majorversion = 0
    GetEnvironment(e)                   // => integer 1
    e.fromdevelopment                   // => integer 1
    e.majorversion                      // => integer 19
    e.osmajorversion > 2                // => boolean true
    e.language                          // => integer 9
    e.colors                            // => longlong 0
    GetEnvironment(kept)                // => integer 1
    kept.language                       // => integer 9
    GetEnvironment(several[2])          // => integer 1
    several[2].language                 // => integer 9
end subroutine

public subroutine test_time ()
    long unknown = null, before = CPU()
    Sleep(-1)                           // => integer 1
    Sleep(-4294967)                     // => integer 1
    Sleep(unknown)                      // => null integer
    before = CPU()
    Sleep(0.2)                          // => integer 1
    CPU() - before >= 200               // => boolean true
    before >= 0 and CPU() >= before     // => boolean true
    Idle(0)                             // => integer -1
    Idle(60)                            // => integer 1
    Idle(60)                            // => integer 1
    Idle(-1)                            // => integer 1
    Idle(0)                             // => integer -1
    Idle(unknown)                       // => null integer
end subroutine

public subroutine test_programs ()
    string unknown = null, result = "old"
    CommandParm()                       // => ""
    Run("true", windowminimized)        // => integer 1
    Run("./there-is-no-such-program")   // => integer -1
    Run("  ")                           // => integer -1
    Run(unknown)                        // => null integer
    DoScript("anything", result)        // => integer -1
    result                              // => ""
end subroutine

public subroutine test_action_code ()
    long unknown = null
    SetActionCode(unknown)              // => null integer
    message.processed                   // => boolean false
    SetActionCode(2)                    // => integer 1
    message.processed                   // => boolean true
    message.returnvalue                 // => long 2
end subroutine
