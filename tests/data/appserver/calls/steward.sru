global type steward from transactionserver
end type

event error
    action = exceptionsubstitutereturnvalue
    result = 7
end event
