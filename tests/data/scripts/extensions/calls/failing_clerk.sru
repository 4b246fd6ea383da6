global type failing_clerk from worker
end type

event constructor
    throw create problem
end event
