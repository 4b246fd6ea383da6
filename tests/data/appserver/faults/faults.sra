global type faults from application
end type
