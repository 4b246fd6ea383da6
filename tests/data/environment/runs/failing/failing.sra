global type failing from common
end type

event open
    failer running = create failer
    running.start(0.01)
end event
