// Goes on after a failure, with a value of its own.
global type patient from connection
    string heard
end type

event error
    heard += String(number) + " "
    action = exceptionsubstitutereturnvalue
    result = 42
end event
