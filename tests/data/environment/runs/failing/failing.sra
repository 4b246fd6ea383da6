global type failing from application
    long errors
end type

event open
    failer running = create failer
    running.start(0.01)
end event

// The run goes on after the first error.
event systemerror
    long zero = 0
    errors++
    MessageBox("error", error.number)
    if errors = 2 then zero = 1 / zero
end event
