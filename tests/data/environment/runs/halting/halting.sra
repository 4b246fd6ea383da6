global type halting from application
end type

event open
    halter one = create halter, other = create halter
    one.start(0.01)
    other.start(0.01)
    while true
        Yield()
    end while
end event

event close
    MessageBox("close", "")
end event
