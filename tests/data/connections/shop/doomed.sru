// Ends in its own event, and wants another try.
global type doomed from connection
end type

event error
    destroy this
    action = exceptionretry
end event
