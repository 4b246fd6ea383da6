global type ticking from application
end type

event open
    environment e
    GetEnvironment(e)
    MessageBox(CommandParm(), e.fromdevelopment)
    countdown running = create countdown
    running.start(0.01)
    // Nobody waits for these.
    timing ended = create timing
    ended.start(3600)
    destroy ended
    Idle(3600)
end event

event close
    MessageBox("close", "")
    message.longparm = 5
end event
