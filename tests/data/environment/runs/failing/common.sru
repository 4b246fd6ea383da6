global type common from application
    long errors
end type

// The run goes on after the first error.
event systemerror
    long zero = 0
    errors++
    MessageBox("error", error.number)
    if errors = 2 then zero = 1 / zero
end event
