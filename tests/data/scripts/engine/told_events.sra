// What TriggerEvent tells an event beside its name.
global type told_events from application
    string heard
    event told ()
end type

event told
    heard += String(message.wordparm) + " " + String(message.longparm) + ";"
end event

public subroutine test_own_event ()
    long i
    for i = 1 to 3
        TriggerEvent("told", i, 6)               // => 1
    end for
    heard                                        // => "1 6;2 6;3 6;"
    message.wordparm                             // => 0
end subroutine
