global type sharing from application
end type

// Shared objects outlive a restart.
event open
    worker other
    if LibraryCreate("first.ovl") = 1 then SharedObjectRegister("worker", "one")
    SharedObjectGet("one", other)
    while not other.has_ticked()
    end while
    MessageBox("ticked", "")
    if LibraryCreate("second.ovl") = 1 then Restart()
end event
