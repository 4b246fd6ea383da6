// Errors that the program signals itself.
global type signals from application
    string seen
end type

event systemerror
    seen += String(error.number) + ":" + Left(error.text, 4) + ";"
end event

public subroutine test_populating_runs_nothing ()
    PopulateError(12, "some")                                       // => integer 1
    seen                                                            // => ""
    error.text                                                      // => some
    error.routinename                                               // => test_populating_runs_nothing
    PopulateError(null, "other")                                    // => integer 1
    error.number                                                    // => 12
end subroutine

public subroutine test_signalling_runs_the_event_and_goes_on ()
    SignalError()                                                   // => integer 1
    SignalErrorMsg(-7, "more")                                      // => integer 1
    SignalErrorMsg(8, null)                                         // => integer 1
    seen                                                            // => 12:some;-7:more;
end subroutine

public subroutine test_new_errors_know_their_place ()
    runtimeerror made = create runtimeerror
    made.routinename                                                // => test_new_errors_know_their_place
    made.objectname                                                 // => signals
end subroutine
