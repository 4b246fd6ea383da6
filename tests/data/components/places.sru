// Why components can't be had, each for its own reason.
global type places from nonvisualobject
end type

public subroutine test_reasons ()
    oleobject found
    found = create oleobject
    found.newobject("org.test.Nobody")                              // => integer -2
    found.openobject("", "org.test.Nobody")                         // => integer -2
    found.newobject("org.test.Startable")                           // => integer 0
    found.die()                                                     // => error 35
    found.openobject("", "org.test.Startable")                      // => integer -5
    found.openobject("/no/such/file")                               // => integer -6
    found.openobject("@FOLDER@/notes.txt")                          // => integer -7
    found.openobject("@FOLDER@/notes.txt", "org.test.Service")      // => integer -8
    found.openobject("@FOLDER@/letter.pdf")                         // => integer 0
    found.opened() = "file://@FOLDER@/letter.pdf"                   // => boolean true
    found.openobject("@FOLDER@/notes.txt", "org.test.Viewer")       // => integer 0
    found.opened() = "file://@FOLDER@/notes.txt"                    // => boolean true
    found.newremoteobject("office", "org.test.Service")             // => integer 0
    found.echo_s("far away")                                        // => string far away
    found.newremoteobject("stranger", "org.test.Service")           // => integer -13
    found.newremoteobject("gone", "org.test.Service")               // => integer -14
    found.openremoteobject("office", "@FOLDER@/letter.pdf")         // => integer 0
    found.opened() = "file://@FOLDER@/letter.pdf"                   // => boolean true
    found.openremoteobject("office", "@FOLDER@/notes.txt")          // => integer -7
    found.openremoteobject("stranger", "@FOLDER@/letter.pdf")       // => integer -13
end subroutine
