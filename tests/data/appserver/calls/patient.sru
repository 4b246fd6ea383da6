// Goes on after a failure, with a value of its own.
global type patient from connection
    string heard
    exceptionaction chosen = exceptionsubstitutereturnvalue
    any answer
end type

event error
    heard += String(number) + " "
    action = chosen
    result = answer
end event
