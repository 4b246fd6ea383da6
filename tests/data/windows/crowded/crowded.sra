// Tells each error in a window that waits for the user, while a timer goes on failing.
global type crowded from application
end type

event open
    failer running = create failer
    running.start(0.01)
end event

event systemerror
    notice it
    Open(it)
end event
